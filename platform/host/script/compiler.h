// Turns the tokens of a script into code.
#pragma once

#include "platform/host/script/code.h"

class Lexer;

// Thrown when the text ends inside an expression.
struct EndInside {};

// The next top-level expression. Its errors name the file, and the line if `tellLines` is set.
CodePtr compile_expression(Lexer& lexer, std::shared_ptr<const std::string> file, bool tellLines);
