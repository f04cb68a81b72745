import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FormulaCase, mismatches } from '../formula-cases.ts'

const check = (cases: FormulaCase[], digits = 14) => assert.deepEqual(mismatches([], cases, digits), [])

test('probabilities, densities and quantiles of continuous distributions', () => {
  check([
    ['=T.DIST(1,2,TRUE)', 0.788675134594813],
    ['=T.DIST(1,2,FALSE)', 0.1924500897298753],
    ['=T.DIST(1,0.5,TRUE)', '#NUM!'],
    ['=T.DIST.RT(-1,2)', 0.788675134594813],
    ['=T.DIST.2T(1,2)', 0.4226497308103742],
    ['=TDIST(-1,2,1)', '#NUM!'],
    ['=TDIST(0,2,2)', 1],
    ['=TDIST(1,2,3)', '#NUM!'],
    ['=T.INV(0.975,10)', 2.2281388519862744],
    ['=T.INV.2T(0.05,10)', 2.2281388519862744],
    ['=T.INV.2T(1,10)', 0],
    ['=T.INV(1,10)', '#NUM!'],
    ['=F.INV(1,2,10)', '#NUM!'],
    ['=F.INV(0,2,10)', 0],
    ['=F.INV.RT(1,2,10)', 0],
    ['=CHISQ.INV(0,3)', 0],
    ['=CHISQ.INV(1,3)', '#NUM!'],
    ['=CHISQ.INV(0.95,2)', -2 * Math.log(0.05)],
    ['=CHISQ.DIST(0,1,FALSE)', '#NUM!'],
    ['=CHISQ.DIST(0,2,FALSE)', 0.5],
    ['=F.DIST(0,1,3,FALSE)', '#NUM!'],
    ['=GAMMA(-1)', '#NUM!'],
    ['=GAMMA(-0.5)', -3.544907701811032],
    ['=GAMMA(172)', '#NUM!'],
    ['=GAMMALN(0)', '#NUM!'],
    ['=GAMMALN(10)', Math.log(362880)],
    ['=BETA.DIST(0.5,2,3,TRUE)', 0.6875],
    ['=BETA.DIST(2,2,3,TRUE,1,3)', 0.6875],
    ['=BETA.DIST(4,2,3,TRUE,1,3)', '#NUM!'],
    ['=BETA.DIST(0,1,3,FALSE)', 3],
    ['=BETA.INV(0.6875,2,3)', 0.5],
    ['=BETA.INV(1,2,3,1,3)', 3],
    ['=NORM.S.DIST(0,FALSE)', 0.3989422804014327],
    ['=NORM.S.DIST(1)', 0.24197072451914337],
    ['=NORM.INV(0.5,10,2)', 10],
    ['=NORM.INV(1,0,1)', '#NUM!'],
    ['=NORM.DIST(1,0,0,TRUE)', '#NUM!'],
    ['=NORM.DIST("a",0,1,TRUE)', '#VALUE!'],
    ['=NORM.DIST(#N/A,0,0,1/0)', '#N/A'],
    ['=NORM.DIST("1",0,1,"yes")', '#VALUE!'],
    ['=EXPON.DIST(1,2,TRUE)', 1 - Math.exp(-2)],
    ['=EXPON.DIST(1E-12,1,TRUE)', 9.999999999995e-13],
    ['=EXPON.DIST(-1,2,TRUE)', '#NUM!'],
    ['=LOGNORM.INV(0.5,0,1)', 1],
    ['=WEIBULL.DIST(0,0.5,1,FALSE)', '#NUM!'],
    ['=WEIBULL.DIST(105,20,100,TRUE)', 0.929581390069277],
    ['=CONFIDENCE.T(0.05,1,1)', '#DIV/0!'],
    ['=CONFIDENCE.NORM(0.05,1,100)', 0.1959963984540054],
    ['=CONFIDENCE.NORM(0.05,1,0.5)', '#NUM!'],
    [
      '=NORM.S.DIST({0,1;2,"x"},FALSE)',
      [
        [0.398942280401433, 0.241970724519143],
        [0.0539909665131881, '#VALUE!'],
      ],
    ],
  ])
})

test('probabilities of counts, also of very large ones', () => {
  check([
    ['=BINOM.DIST(2,4,0.5,FALSE)', 0.375],
    ['=BINOM.DIST(2,4,0.5,TRUE)', 0.6875],
    ['=BINOM.DIST(5,4,0.5,TRUE)', '#NUM!'],
    ['=BINOM.DIST.RANGE(10,0.5,5)', 0.24609375],
    ['=BINOM.DIST.RANGE(10,0.5,0,10)', 1],
    ['=BINOM.DIST.RANGE(10,0.5,6,5)', '#NUM!'],
    ['=BINOM.INV(10,0.5,0.5)', 5],
    ['=BINOM.INV(101,0.5,0.5)', 50],
    ['=BINOM.INV(1E8,0.5,BINOM.DIST(49999000,1E8,0.5,TRUE))', 49999000],
    ['=NEGBINOM.DIST(2,3,0.5,FALSE)', 0.1875],
    ['=NEGBINOM.DIST(2,3,0.5,TRUE)', 0.5],
    ['=NEGBINOM.DIST(2,0,0.5,FALSE)', '#NUM!'],
    ['=HYPGEOM.DIST(1,4,8,20,FALSE)', 1760 / 4845],
    ['=HYPGEOM.DIST(1,4,8,20,TRUE)', 2255 / 4845],
    ['=HYPGEOM.DIST(5,4,8,20,TRUE)', '#NUM!'],
    ['=POISSON.DIST(2,3,TRUE)', Math.exp(-3) * 8.5],
    ['=POISSON.DIST(0,0,FALSE)', 1],
    ['=POISSON.DIST(1,0,TRUE)', 1],
  ])
})
