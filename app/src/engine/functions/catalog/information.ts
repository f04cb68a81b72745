/** Information functions: name, arguments and description. */
export const INFORMATION = `
ISBLANK|value|TRUE if a cell is empty.
ISNUMBER|value|TRUE for a number.
ISTEXT|value|TRUE for text.
ISNONTEXT|value|TRUE for anything but text.
ISLOGICAL|value|TRUE for TRUE and FALSE.
ISERROR|value|TRUE for any error.
ISERR|value|TRUE for any error except #N/A.
ISNA|value|TRUE for #N/A.
ISEVEN|number|TRUE for an even number.
ISODD|number|TRUE for an odd number.
ISREF|value|TRUE for a reference.
ISFORMULA|reference|TRUE if a cell holds a formula.
NA||The error #N/A.
ERROR.TYPE|error_val|Number of an error.
TYPE|value|Kind of a value as a number.
N|value|Value as a number.
SHEET|[value]|Number of a sheet.
SHEETS|[reference]|Number of sheets.
CELL|info_type, [reference]|Position, contents or format of a cell.
INFO|type_text|Information about Quintabel.
`
