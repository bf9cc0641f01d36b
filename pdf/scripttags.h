// Finds the script blocks of forms and pages (XFA, HTML) that stand in a document's streams. Their letters
// may be written as entities ("&#115;cript").
#pragma once

#include <cstddef>
#include <string_view>

struct ScriptTag {
  size_t begin, end;  // both npos when there is none
  explicit operator bool() const { return begin != std::string_view::npos; }
};

// As the patterns "beginning of javascript script" and "end of javascript script" do it, but in linear time.
ScriptTag find_script_begin(std::string_view text);
ScriptTag find_script_end(std::string_view text);
