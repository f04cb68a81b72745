// Math and trigonometry: loading this module registers its functions.
import './bases.ts'
import './elementary.ts'
import './matrices.ts'
import './random.ts'
import './rounding.ts'
import './sums.ts'
import './whole-numbers.ts'
