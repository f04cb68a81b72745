// Number formats that stand in columns: signs of currencies on the left, and digits above digits, negative or not.

export const COMMA = '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)'
export const COMMA_WHOLE = '_(* #,##0_);_(* (#,##0);_(* "-"_);_(@_)'
export const CURRENCY = '_($* #,##0.00_);_($* (#,##0.00);_($* "-"??_);_(@_)'
export const CURRENCY_WHOLE = '_($* #,##0_);_($* (#,##0);_($* "-"_);_(@_)'
