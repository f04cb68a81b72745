// Workbooks of the .xls format, as programs have written it since 1997. They are only read. Loaded when the first
// such file is opened.
export { XlsError, XlsPasswordError } from './errors.ts'
export { checkXlsPassword, isPackage, readXls, type XlsOptions } from './read.ts'
