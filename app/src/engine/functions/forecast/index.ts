// Forecasts by exponential smoothing: the routine behind forecast sheets, and the worksheet functions,
// which importing this module registers.
import './functions.ts'

export { type Forecast, type ForecastOptions, forecast, type Season } from './smoothing.ts'
