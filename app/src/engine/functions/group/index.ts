// GROUPBY, PIVOTBY and PERCENTOF: importing this module registers them.
import './group-by.ts'
import './percent-of.ts'
import './pivot-by.ts'
