// Look-up and reference functions: loading this module registers them.
import './addresses.ts'
import './positions.ts'
import './references.ts'
import './tables.ts'
