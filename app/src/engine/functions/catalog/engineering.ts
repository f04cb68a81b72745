/** Engineering functions: name, arguments and description. */
export const ENGINEERING = `
DEC2BIN|number, [places]|Decimal to binary.
DEC2HEX|number, [places]|Decimal to hexadecimal.
DEC2OCT|number, [places]|Decimal to octal.
BIN2DEC|number|Binary to decimal.
HEX2DEC|number|Hexadecimal to decimal.
OCT2DEC|number|Octal to decimal.
`
