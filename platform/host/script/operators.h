// Arithmetic of scripts. Integers stay integers and divide toward zero; a result out of range and a division
// by zero are errors.
#pragma once

class Value;

Value* calculate(Value* left, char sign, Value* right);  // + - * /
Value* negative(Value* value);
double amount(Value* value);  // a number, or a time's frames
