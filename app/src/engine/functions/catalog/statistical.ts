/** Statistical functions: name, arguments and description. */
export const STATISTICAL = `
FORECAST.ETS|target_date, values, timeline, [seasonality], [data_completion], [aggregation]|Forecast that follows trend and season.
FORECAST.ETS.CONFINT|target_date, values, timeline, [confidence_level], [seasonality], [data_completion], [aggregation]|How far a FORECAST.ETS value may be off.
FORECAST.ETS.SEASONALITY|values, timeline, [data_completion], [aggregation]|Length of the season that FORECAST.ETS finds.
FORECAST.ETS.STAT|values, timeline, statistic_type, [seasonality], [data_completion], [aggregation]|A statistic about a FORECAST.ETS model, like its smoothing values or error.
STDEVA|value1, [value2], ...|Standard deviation of a sample; text counts as 0.
STDEVPA|value1, [value2], ...|Standard deviation of all data; text counts as 0.
VARA|value1, [value2], ...|Variance of a sample; text counts as 0.
VARPA|value1, [value2], ...|Variance of all data; text counts as 0.
AVERAGE|number1, [number2], ...|Average of numbers.
AVERAGEA|value1, [value2], ...|Average of values; text counts as 0.
AVERAGEIF|range, criteria, [average_range]|Average of the cells that meet one condition.
AVERAGEIFS|average_range, criteria_range1, criteria1, ...|Average of the cells that meet several conditions.
COUNT|value1, [value2], ...|Counts the cells that hold numbers.
COUNTA|value1, [value2], ...|Counts the cells that are not empty.
COUNTBLANK|range|Counts the empty cells.
COUNTIF|range, criteria|Counts the cells that meet one condition.
COUNTIFS|criteria_range1, criteria1, ...|Counts the cells that meet several conditions.
MAX|number1, [number2], ...|Largest number.
MIN|number1, [number2], ...|Smallest number.
MAXA|value1, [value2], ...|Largest value; text counts as 0.
MINA|value1, [value2], ...|Smallest value; text counts as 0.
MAXIFS|max_range, criteria_range1, criteria1, ...|Largest of the cells that meet several conditions.
MINIFS|min_range, criteria_range1, criteria1, ...|Smallest of the cells that meet several conditions.
MEDIAN|number1, [number2], ...|Middle number.
MODE.SNGL|number1, [number2], ...|Most frequent number.
MODE.MULT|number1, [number2], ...|All most frequent numbers.
STDEV.S|number1, [number2], ...|Standard deviation of a sample.
STDEV.P|number1, [number2], ...|Standard deviation of all data.
VAR.S|number1, [number2], ...|Variance of a sample.
VAR.P|number1, [number2], ...|Variance of all data.
AVEDEV|number1, [number2], ...|Average distance from the mean.
DEVSQ|number1, [number2], ...|Sum of squared distances from the mean.
GEOMEAN|number1, [number2], ...|Geometric mean.
HARMEAN|number1, [number2], ...|Harmonic mean.
KURT|number1, [number2], ...|How peaked the data is.
SKEW|number1, [number2], ...|How lopsided the data is.
LARGE|array, k|The k-th largest number.
SMALL|array, k|The k-th smallest number.
PERCENTILE.INC|array, k|Percentile (inclusive).
PERCENTILE.EXC|array, k|Percentile (exclusive).
QUARTILE.INC|array, quart|Quartile (inclusive).
QUARTILE.EXC|array, quart|Quartile (exclusive).
RANK.EQ|number, ref, [order]|Rank of a number; equal numbers share the best rank.
RANK.AVG|number, ref, [order]|Rank of a number; equal numbers share the average rank.
PERCENTRANK.INC|array, x, [significance]|Rank of a number as a percentage (inclusive).
CORREL|array1, array2|Correlation of two lists.
PEARSON|array1, array2|Correlation of two lists.
RSQ|known_ys, known_xs|Square of the correlation.
COVARIANCE.P|array1, array2|Covariance of all data.
COVARIANCE.S|array1, array2|Covariance of a sample.
SLOPE|known_ys, known_xs|Slope of the line through the data.
INTERCEPT|known_ys, known_xs|Where the line through the data meets the y axis.
STEYX|known_ys, known_xs|Standard error of the line through the data.
FORECAST.LINEAR|x, known_ys, known_xs|Value on the line through the data.
TREND|known_ys, [known_xs], [new_xs], [const]|Values on the line through the data.
GROWTH|known_ys, [known_xs], [new_xs], [const]|Values on the exponential curve through the data.
LINEST|known_ys, [known_xs], [const], [stats]|Slope, intercept and statistics of the line through the data.
LOGEST|known_ys, [known_xs], [const], [stats]|Factors of the exponential curve through the data.
STANDARDIZE|x, mean, standard_dev|Distance from the mean in standard deviations.
FISHER|x|Fisher transformation.
FISHERINV|y|Inverse of the Fisher transformation.
NORM.DIST|x, mean, standard_dev, cumulative|Normal distribution.
NORM.S.DIST|z, cumulative|Standard normal distribution.
NORM.INV|probability, mean, standard_dev|Value at a probability of the normal distribution.
NORM.S.INV|probability|Value at a probability of the standard normal distribution.
CONFIDENCE.NORM|alpha, standard_dev, size|Confidence interval of a mean, by the normal distribution.
BINOM.DIST|number_s, trials, probability_s, cumulative|Binomial distribution.
T.DIST|x, deg_freedom, cumulative|Student's t-distribution.
T.DIST.RT|x, deg_freedom|Right tail of Student's t-distribution.
T.DIST.2T|x, deg_freedom|Two-tailed Student's t-distribution.
T.INV|probability, deg_freedom|Value at a probability of Student's t-distribution.
T.INV.2T|probability, deg_freedom|Value at a two-tailed probability of Student's t-distribution.
T.TEST|array1, array2, tails, type|Probability that two samples have the same mean.
F.DIST|x, deg_freedom1, deg_freedom2, cumulative|F distribution.
F.DIST.RT|x, deg_freedom1, deg_freedom2|Right tail of the F distribution.
F.INV|probability, deg_freedom1, deg_freedom2|Value at a probability of the F distribution.
F.INV.RT|probability, deg_freedom1, deg_freedom2|Value at a right-tail probability of the F distribution.
F.TEST|array1, array2|Probability that two samples have the same variance.
CHISQ.DIST|x, deg_freedom, cumulative|Chi-squared distribution.
CHISQ.DIST.RT|x, deg_freedom|Right tail of the chi-squared distribution.
CHISQ.INV|probability, deg_freedom|Value at a probability of the chi-squared distribution.
CHISQ.INV.RT|probability, deg_freedom|Value at a right-tail probability of the chi-squared distribution.
CHISQ.TEST|actual_range, expected_range|Probability that counts agree with the expected ones.
Z.TEST|array, x, [sigma]|Probability that a sample's mean exceeds its data's.
CONFIDENCE.T|alpha, standard_dev, size|Confidence interval of a mean, by Student's t-distribution.
BETA.DIST|x, alpha, beta, cumulative, [A], [B]|Beta distribution.
BETA.INV|probability, alpha, beta, [A], [B]|Value at a probability of the beta distribution.
GAMMA.DIST|x, alpha, beta, cumulative|Gamma distribution.
GAMMA.INV|probability, alpha, beta|Value at a probability of the gamma distribution.
GAMMA|x|Gamma function.
GAMMALN|x|Natural logarithm of the gamma function.
GAMMALN.PRECISE|x|Natural logarithm of the gamma function.
LOGNORM.DIST|x, mean, standard_dev, cumulative|Lognormal distribution.
LOGNORM.INV|probability, mean, standard_dev|Value at a probability of the lognormal distribution.
WEIBULL.DIST|x, alpha, beta, cumulative|Weibull distribution.
HYPGEOM.DIST|sample_s, number_sample, population_s, number_pop, cumulative|Hypergeometric distribution.
NEGBINOM.DIST|number_f, number_s, probability_s, cumulative|Negative binomial distribution.
BINOM.INV|trials, probability_s, alpha|Fewest successes whose binomial probability reaches a limit.
BINOM.DIST.RANGE|trials, probability_s, number_s, [number_s2]|Probability of a range of successes.
GAUSS|z|Probability between the mean and a number of standard deviations.
PHI|x|Density of the standard normal distribution.
POISSON.DIST|x, mean, cumulative|Poisson distribution.
EXPON.DIST|x, lambda, cumulative|Exponential distribution.
`
