// Financial functions: importing this module registers them.
import './annuities.ts'
import './cash-flows.ts'
import './depreciation.ts'
import './rates.ts'
