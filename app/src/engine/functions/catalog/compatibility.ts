/** Functions kept for older workbooks, with newer ones in their place: name, arguments and description. */
export const COMPATIBILITY = `
PERCENTRANK|array, x, [significance]|Rank of a number as a percentage.
NORMSDIST|z|Standard normal distribution.
NORMSINV|probability|Value at a probability of the standard normal distribution.
CONFIDENCE|alpha, standard_dev, size|Confidence interval of a mean.
BINOMDIST|number_s, trials, probability_s, cumulative|Binomial distribution.
POISSON|x, mean, cumulative|Poisson distribution.
EXPONDIST|x, lambda, cumulative|Exponential distribution.
TDIST|x, deg_freedom, tails|Student's t-distribution.
TINV|probability, deg_freedom|Value at a two-tailed probability of Student's t-distribution.
TTEST|array1, array2, tails, type|Probability that two samples have the same mean.
FDIST|x, deg_freedom1, deg_freedom2|Right tail of the F distribution.
FINV|probability, deg_freedom1, deg_freedom2|Value at a right-tail probability of the F distribution.
FTEST|array1, array2|Probability that two samples have the same variance.
CHIDIST|x, deg_freedom|Right tail of the chi-squared distribution.
CHIINV|probability, deg_freedom|Value at a right-tail probability of the chi-squared distribution.
CHITEST|actual_range, expected_range|Probability that counts agree with the expected ones.
ZTEST|array, x, [sigma]|Probability that a sample's mean exceeds its data's.
BETADIST|x, alpha, beta, [A], [B]|Beta distribution.
BETAINV|probability, alpha, beta, [A], [B]|Value at a probability of the beta distribution.
GAMMADIST|x, alpha, beta, cumulative|Gamma distribution.
GAMMAINV|probability, alpha, beta|Value at a probability of the gamma distribution.
LOGNORMDIST|x, mean, standard_dev|Lognormal distribution.
LOGINV|probability, mean, standard_dev|Value at a probability of the lognormal distribution.
WEIBULL|x, alpha, beta, cumulative|Weibull distribution.
HYPGEOMDIST|sample_s, number_sample, population_s, number_pop|Hypergeometric distribution.
NEGBINOMDIST|number_f, number_s, probability_s|Negative binomial distribution.
CRITBINOM|trials, probability_s, alpha|Fewest successes whose binomial probability reaches a limit.
STDEV|number1, [number2], ...|Standard deviation of a sample.
STDEVP|number1, [number2], ...|Standard deviation of all data.
VAR|number1, [number2], ...|Variance of a sample.
VARP|number1, [number2], ...|Variance of all data.
MODE|number1, [number2], ...|Most frequent number.
PERCENTILE|array, k|Percentile.
QUARTILE|array, quart|Quartile.
RANK|number, ref, [order]|Rank of a number in a list.
FORECAST|x, known_ys, known_xs|Value on the line through the data.
NORMDIST|x, mean, standard_dev, cumulative|Normal distribution.
NORMINV|probability, mean, standard_dev|Value at a probability of the normal distribution.
COVAR|array1, array2|Covariance of two lists.
`
