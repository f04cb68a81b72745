/** Financial functions: name, arguments and description. */
export const FINANCIAL = `
PMT|rate, nper, pv, [fv], [type]|Payment for a loan.
IPMT|rate, per, nper, pv, [fv], [type]|Interest part of one loan payment.
PPMT|rate, per, nper, pv, [fv], [type]|Principal part of one loan payment.
CUMIPMT|rate, nper, pv, start_period, end_period, type|Interest paid between two periods.
CUMPRINC|rate, nper, pv, start_period, end_period, type|Principal paid between two periods.
FV|rate, nper, pmt, [pv], [type]|Future value of an investment.
PV|rate, nper, pmt, [fv], [type]|Present value of an investment.
NPER|rate, pmt, pv, [fv], [type]|Number of periods of an investment or loan.
RATE|nper, pmt, pv, [fv], [type], [guess]|Interest rate per period.
NPV|rate, value1, [value2], ...|Net present value of payments at equal intervals.
XNPV|rate, values, dates|Net present value of payments on given dates.
IRR|values, [guess]|Internal rate of return of payments at equal intervals.
XIRR|values, dates, [guess]|Internal rate of return of payments on given dates.
MIRR|values, finance_rate, reinvest_rate|Rate of return with borrowing and reinvestment rates.
SLN|cost, salvage, life|Straight-line depreciation for one period.
SYD|cost, salvage, life, per|Sum-of-years' digits depreciation for one period.
DDB|cost, salvage, life, period, [factor]|Double-declining balance depreciation for one period.
DB|cost, salvage, life, period, [month]|Fixed-declining balance depreciation for one period.
EFFECT|nominal_rate, npery|Effective yearly interest rate.
NOMINAL|effect_rate, npery|Nominal yearly interest rate.
RRI|nper, pv, fv|Interest rate at which an investment grows to a value.
PDURATION|rate, pv, fv|Periods an investment needs to reach a value.
`
