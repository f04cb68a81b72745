// Descriptive statistics, regression and statistical tests: importing this module registers them.
import './averages.ts'
import './correlation.ts'
import './hypothesis-tests.ts'
import './lines.ts'
import './ranks.ts'
import './spread.ts'
