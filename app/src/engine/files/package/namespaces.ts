// Namespaces of the elements in packages, called after the prefixes that they have there.

/** Cells, and all else that has no prefix. */
export const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
/** Attributes that name a relationship; types of relationships begin with it, too. */
export const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
export const A = 'http://schemas.openxmlformats.org/drawingml/2006/main'
export const A14 = 'http://schemas.microsoft.com/office/drawing/2010/main'
export const C = 'http://schemas.openxmlformats.org/drawingml/2006/chart'
export const CX = 'http://schemas.microsoft.com/office/drawing/2014/chartex'
export const XDR = 'http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing'
export const MC = 'http://schemas.openxmlformats.org/markup-compatibility/2006'
export const X14 = 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/main'
export const X15 = 'http://schemas.microsoft.com/office/spreadsheetml/2010/11/main'
export const XM = 'http://schemas.microsoft.com/office/excel/2006/main'
