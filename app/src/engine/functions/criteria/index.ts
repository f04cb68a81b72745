// Totals under conditions and of visible rows: loading this module registers its functions.
import './aggregates.ts'
import './subtotals.ts'
