/** Mathematical functions: name, arguments and description. */
export const MATH = `
SUM|number1, [number2], ...|Adds all the numbers in a range of cells.
SUMIF|range, criteria, [sum_range]|Adds the cells that meet one condition.
SUMIFS|sum_range, criteria_range1, criteria1, ...|Adds the cells that meet several conditions.
SUMPRODUCT|array1, [array2], ...|Multiplies ranges cell by cell and adds the products.
SUMSQ|number1, [number2], ...|Sum of squares.
SUMX2MY2|array_x, array_y|Sum of the differences of squares.
SUMX2PY2|array_x, array_y|Sum of the sums of squares.
SUMXMY2|array_x, array_y|Sum of the squares of differences.
PRODUCT|number1, [number2], ...|Multiplies all numbers.
ABS|number|Number without its sign.
SIGN|number|Sign of a number: 1, 0 or -1.
SQRT|number|Square root.
SQRTPI|number|Square root of a number times pi.
EXP|number|e raised to a power.
LN|number|Natural logarithm.
LOG|number, [base]|Logarithm to a base.
LOG10|number|Logarithm to base 10.
INT|number|Rounds down to a whole number.
TRUNC|number, [num_digits]|Cuts off decimals.
PI||The value of pi.
POWER|number, power|Number raised to a power.
MOD|number, divisor|Remainder of a division.
QUOTIENT|numerator, denominator|Whole part of a division.
ROUND|number, [num_digits]|Rounds to a number of digits.
ROUNDUP|number, [num_digits]|Rounds away from zero.
ROUNDDOWN|number, [num_digits]|Rounds toward zero.
MROUND|number, multiple|Rounds to the nearest multiple.
CEILING|number, [significance]|Rounds up to a multiple.
CEILING.MATH|number, [significance], [mode]|Rounds up to a multiple, with a choice for negative numbers.
FLOOR|number, [significance]|Rounds down to a multiple.
FLOOR.MATH|number, [significance], [mode]|Rounds down to a multiple, with a choice for negative numbers.
EVEN|number|Rounds away from zero to an even number.
ODD|number|Rounds away from zero to an odd number.
FACT|number|Factorial of a number.
FACTDOUBLE|number|Product of every second number down from a number.
COMBIN|number, number_chosen|Number of ways to choose some of several items.
COMBINA|number, number_chosen|Number of ways to choose items when they may repeat.
PERMUT|number, number_chosen|Number of ways to choose and arrange items.
GCD|number1, [number2], ...|Greatest common divisor.
LCM|number1, [number2], ...|Least common multiple.
DEGREES|angle|Radians to degrees.
RADIANS|angle|Degrees to radians.
SIN|number|Sine of an angle in radians.
COS|number|Cosine of an angle in radians.
TAN|number|Tangent of an angle in radians.
ASIN|number|Angle of a sine.
ACOS|number|Angle of a cosine.
ATAN|number|Angle of a tangent.
ATAN2|x_num, y_num|Angle of a point from the x axis.
SINH|number|Hyperbolic sine.
COSH|number|Hyperbolic cosine.
TANH|number|Hyperbolic tangent.
ASINH|number|Inverse hyperbolic sine.
ACOSH|number|Inverse hyperbolic cosine.
ATANH|number|Inverse hyperbolic tangent.
COT|number|Cotangent of an angle in radians.
CSC|number|Cosecant of an angle in radians.
SEC|number|Secant of an angle in radians.
RAND||Random number from 0 up to 1. Changes on every recalculation.
RANDBETWEEN|bottom, top|Random whole number between two numbers.
RANDARRAY|[rows], [columns], [min], [max], [integer]|Array of random numbers.
SEQUENCE|rows, [columns], [start], [step]|Counts up in rows and columns.
SUBTOTAL|function_num, ref1, ...|Subtotal that skips hidden/filtered rows.
AGGREGATE|function_num, options, ref1, ...|Total of your choice that can skip errors and hidden rows.
BASE|number, radix, [min_length]|Number written in another base.
DECIMAL|text, radix|Number read from another base.
ROMAN|number, [form]|Number in Roman numerals.
ARABIC|text|Number of a Roman numeral.
MMULT|array1, array2|Product of two matrices.
MDETERM|array|Determinant of a matrix.
MINVERSE|array|Inverse of a matrix.
MUNIT|dimension|Identity matrix of a size.
PERCENTOF|data_subset, data_all|Share that a part has of the whole.
CEILING.PRECISE|number, [significance]|Rounds up to a multiple, whatever the signs.
ISO.CEILING|number, [significance]|Rounds up to a multiple, whatever the signs.
FLOOR.PRECISE|number, [significance]|Rounds down to a multiple, whatever the signs.
`
