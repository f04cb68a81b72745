/** Text functions: name, arguments and description. */
export const TEXT = `
REGEXTEST|text, pattern, [case_sensitivity]|TRUE if a regular expression matches part of the text.
REGEXEXTRACT|text, pattern, [return_mode], [case_sensitivity]|Takes what a regular expression matches out of a text.
REGEXREPLACE|text, pattern, replacement, [occurrence], [case_sensitivity]|Replaces what a regular expression matches.
LENB|text|Length of a text.
LEFTB|text, [num_bytes]|First characters of a text.
LEFT|text, [num_chars]|First characters of a text.
RIGHT|text, [num_chars]|Last characters of a text.
MID|text, start_num, num_chars|Characters from the middle of a text.
LEN|text|Length of a text in characters.
FIND|find_text, within_text, [start_num]|Position of one text in another; letter case counts.
SEARCH|find_text, within_text, [start_num]|Position of one text in another; allows the wildcards * and ?.
TRIM|text|Removes extra spaces.
CLEAN|text|Removes characters that cannot be printed.
UPPER|text|Turns a text into capital letters.
LOWER|text|Turns a text into small letters.
PROPER|text|Capitalizes the first letter of each word.
CONCAT|text1, [text2], ...|Joins texts and ranges.
CONCATENATE|text1, [text2], ...|Joins texts.
TEXTJOIN|delimiter, ignore_empty, text1, ...|Joins texts with a delimiter between them.
TEXT|value, format_text|Formats a number as text.
SUBSTITUTE|text, old_text, new_text, [instance_num]|Replaces one text by another inside a text.
REPLACE|old_text, start_num, num_chars, new_text|Replaces characters at a position.
REPT|text, number_times|Repeats a text.
VALUE|text|Turns a text that looks like a number into a number.
NUMBERVALUE|text, [decimal_separator], [group_separator]|Reads a number written with the separators you name.
EXACT|text1, text2|TRUE if two texts are identical, letter case included.
CHAR|number|Character of a code from 1 to 255.
CODE|text|Code of a text's first character.
UNICHAR|number|Character of a Unicode number.
UNICODE|text|Unicode number of a text's first character.
FIXED|number, [decimals], [no_commas]|Number as text with a fixed number of decimals.
DOLLAR|number, [decimals]|Number as text in dollars.
T|value|Returns the value if it is text, otherwise empty text.
TEXTBEFORE|text, delimiter, [instance_num], [match_mode], [match_end], [if_not_found]|Text before a delimiter.
TEXTAFTER|text, delimiter, [instance_num], [match_mode], [match_end], [if_not_found]|Text after a delimiter.
TEXTSPLIT|text, col_delimiter, [row_delimiter], [ignore_empty], [match_mode], [pad_with]|Splits a text into columns and rows.
VALUETOTEXT|value, [format]|Any value as text.
ARRAYTOTEXT|array, [format]|All values of a range as one text.
`
