// Logic, names and function values: loading this module registers its functions.
import './apply.ts'
import './booleans.ts'
import './conditions.ts'
import './kept.ts'
import './let-and-lambda.ts'
