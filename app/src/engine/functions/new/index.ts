// Newer functions: regular expressions, trimmed ranges, web texts.
import './regular-expressions.ts'
import './trim-range.ts'
import './web.ts'
