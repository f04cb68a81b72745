// Look-up and reference functions: loading this module registers them.
import './places.ts'
import './positions.ts'
import './references.ts'
import './tables.ts'
