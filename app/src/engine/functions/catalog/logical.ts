/** Logical functions: name, arguments and description. */
export const LOGICAL = `
IF|logical_test, [value_if_true], [value_if_false]|Returns one value if a condition is TRUE and another if FALSE.
IFS|logical_test1, value_if_true1, ...|Returns the value of the first condition that is TRUE.
IFERROR|value, value_if_error|Returns another value if the first is an error.
IFNA|value, value_if_na|Returns another value if the first is #N/A.
SWITCH|expression, value1, result1, ..., [default]|Matches a value against a list.
AND|logical1, [logical2], ...|TRUE if all conditions are TRUE.
OR|logical1, [logical2], ...|TRUE if any condition is TRUE.
XOR|logical1, [logical2], ...|TRUE if an odd number of conditions is TRUE.
NOT|logical|Turns TRUE into FALSE and FALSE into TRUE.
TRUE||The logical value TRUE.
FALSE||The logical value FALSE.
LET|name1, value1, ..., calculation|Gives names to results inside a formula.
LAMBDA|[parameter1, ...], calculation|Builds your own reusable function.
MAP|array1, ..., lambda|Applies a LAMBDA to each value.
REDUCE|initial_value, array, lambda|Combines all values to one result with a LAMBDA.
SCAN|initial_value, array, lambda|Like REDUCE, and keeps every step's result.
BYROW|array, lambda|Applies a LAMBDA to each row.
BYCOL|array, lambda|Applies a LAMBDA to each column.
MAKEARRAY|rows, columns, lambda|Builds an array with a LAMBDA of row and column.
ISOMITTED|argument|TRUE if a LAMBDA was called without this argument.
`
