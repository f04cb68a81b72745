/** Look-up, reference and array functions: name, arguments and description. */
export const LOOKUP = `
VLOOKUP|lookup_value, table_array, col_index_num, [range_lookup]|Finds a value in the first column and returns one from the same row.
HLOOKUP|lookup_value, table_array, row_index_num, [range_lookup]|Finds a value in the first row and returns one from the same column.
LOOKUP|lookup_value, lookup_vector, [result_vector]|Finds a value in a sorted row or column.
GROUPBY|row_fields, values, function, [field_headers], [total_depth], [sort_order], [filter_array], [field_relationship]|Groups rows by one or more fields and sums, counts or averages each group, with a total.
PIVOTBY|row_fields, col_fields, values, function, [field_headers], [row_total_depth], [row_sort_order], [col_total_depth], [col_sort_order], [filter_array], [relative_to]|Groups values by rows and columns, with totals.
TRIMRANGE|range, [trim_rows], [trim_cols]|Leaves out empty rows and columns at the edges of a range.
XLOOKUP|lookup_value, lookup_array, return_array, [if_not_found], [match_mode], [search_mode]|Finds a value and returns the matching item from another range.
XMATCH|lookup_value, lookup_array, [match_mode], [search_mode]|Position of a value in a row or column.
MATCH|lookup_value, lookup_array, [match_type]|Position of a value in a row or column.
INDEX|array, [row_num], [column_num], [area_num]|Value at a row and column of a range.
OFFSET|reference, rows, cols, [height], [width]|Reference a number of rows and columns away.
INDIRECT|ref_text, [a1]|Reference written as text.
CHOOSE|index_num, value1, [value2], ...|Picks a value by its number.
ROW|[reference]|Row number of a reference.
ROWS|array|Number of rows.
COLUMN|[reference]|Column number of a reference.
COLUMNS|array|Number of columns.
AREAS|reference|Number of areas in a reference.
ADDRESS|row_num, column_num, [abs_num], [a1], [sheet_text]|Cell address as text.
TRANSPOSE|array|Turns rows into columns.
HYPERLINK|link_location, [friendly_name]|Makes a link to click.
FORMULATEXT|reference|Formula of a cell as text.
FILTER|array, include, [if_empty]|Keeps the rows that meet a condition.
SORT|array, [sort_index], [sort_order], [by_col]|Sorts a range.
SORTBY|array, by_array1, [sort_order1], ...|Sorts a range by the values of others.
UNIQUE|array, [by_col], [exactly_once]|Lists each different value once.
TAKE|array, rows, [columns]|First or last rows and columns.
DROP|array, rows, [columns]|Leaves out the first or last rows and columns.
CHOOSEROWS|array, row_num1, [row_num2], ...|Picks rows by their numbers.
CHOOSECOLS|array, col_num1, [col_num2], ...|Picks columns by their numbers.
VSTACK|array1, [array2], ...|Puts ranges below each other.
HSTACK|array1, [array2], ...|Puts ranges side by side.
TOCOL|array, [ignore], [scan_by_column]|Turns a range into one column.
TOROW|array, [ignore], [scan_by_column]|Turns a range into one row.
WRAPROWS|vector, wrap_count, [pad_with]|Breaks a list into rows.
WRAPCOLS|vector, wrap_count, [pad_with]|Breaks a list into columns.
EXPAND|array, rows, [columns], [pad_with]|Enlarges a range to a given size.
`
