// Dynamic arrays: loading this module registers the functions that build, order and reshape them.
import './order.ts'
import './reshape.ts'
import './trim-range.ts'
