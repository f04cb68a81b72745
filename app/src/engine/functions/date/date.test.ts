import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../formula-cases.ts'

/** A date, a date kept as text, and what is no date. */
const SHEET = [[45292], ["'2024-01-09"], ['New Year'], [null], [true]]

test('dates and times are made of their parts, of text and of the clock', () => {
  const differences = mismatches(SHEET, [
    ['=DATE(2024,2,30)', 45352],
    ['=DATE(2024,14,1)', 45689],
    ['=DATE(2024,3,0)', 45351],
    ['=DATE(2024,,)', 45260],
    ['=DATE(99,1,1)', 36161],
    ['=DATE(1900,2,29)', 60],
    ['=DATE(10000,1,1)', '#NUM!'],
    ['=DATE(9999,13,1)', '#NUM!'],
    ['=DATE(-1850,1,1)', '#NUM!'],
    ['=DATE(2024,1E+300,1)', '#NUM!'],
    ['=DATE("x",1,1)', '#VALUE!'],
    ['=DATE(#N/A,1,1)', '#VALUE!'],
    ['=TIME(12,30,59.9)', 45059 / 86400],
    ['=TIME(25,0,0)', 1 / 24],
    ['=TIME(24,0,0)', 0],
    ['=TIME(0,0,-1)', '#NUM!'],
    ['=DATEVALUE("1/2/2024 10:30")', 45293],
    ['=DATEVALUE("soon")', '#VALUE!'],
    ['=TIMEVALUE("25:00")', 1 / 24],
    ['=TIMEVALUE("12:30 AM")', 1 / 48],
    ['=TIMEVALUE("1/2/2024 10:31")', 37860 / 86400],
    ['=TIMEVALUE("1/2/2024")', 0],
    ['=TIMEVALUE("9:75")', '#VALUE!'],
    ['=NOW()-TODAY()<1', true],
  ])
  assert.deepEqual(differences, [])
})

test('dates say their parts, weekday and week', () => {
  const differences = mismatches(SHEET, [
    ['=YEAR("2024-03-01")', 2024],
    ['=YEAR(-1)', '#NUM!'],
    ['=YEAR(1E+300)', '#NUM!'],
    ['=DAY(0)', 0],
    ['=MONTH(0)', 1],
    ['=DAY(60)', 29],
    ['=HOUR(0.99999999)', 0],
    ['=SECOND("10:00:00.6")', 1],
    ['=MINUTE(45292.4375)', 30],
    ['=WEEKDAY(45292)', 2],
    ['=WEEKDAY(45292,{2,3,16,17,4})', [[1, 0, 3, 2, '#NUM!']]],
    ['=WEEKDAY(45292,#N/A)', '#NUM!'],
    ['=WEEKDAY(45292,A4)', 2],
    ['=WEEKNUM(45292)', 1],
    ['=WEEKNUM(45298,{1,2,21})', [[2, 1, 1]]],
    ['=ISOWEEKNUM(DATE(2021,1,1))', 53],
    ['=ISOWEEKNUM(0)', 52],
  ])
  assert.deepEqual(differences, [])
})

test('dates move by months and are compared', () => {
  const differences = mismatches(SHEET, [
    ['=EDATE(45322,1)', 45351],
    ['=EDATE(45322.75,-2.9)', 45260],
    ['=EDATE(100,-12)', '#NUM!'],
    ['=EDATE(45292,-23160)', '#NUM!'],
    ['=EDATE(45292,1E+15)', '#NUM!'],
    ['=EOMONTH(45292,-1)', 45291],
    ['=EOMONTH(32,0)', 59],
    ['=DATEDIF("2020-02-29","2024-02-28",{"y","M","d","ym","md","yd"})', [[3, 47, 1460, 11, 30, 364]]],
    ['=DATEDIF("2023-01-31","2023-03-01","md")', 1],
    ['=DATEDIF("2023-03-15","2024-02-10","YD")', 332],
    ['=DATEDIF(5,4,"D")', '#NUM!'],
    ['=DATEDIF(4,5,"W")', '#NUM!'],
    ['=DAYS("2024-03-01",45292.9)', 60],
    ['=DAYS360("2023-02-28","2023-03-31")', 30],
    ['=DAYS360("2023-02-28","2023-03-31",TRUE)', 32],
    ['=DAYS360("2023-03-31","2023-02-28")', -32],
    ['=YEARFRAC("2024-01-01","2024-07-01",1)', 182 / 366],
    ['=YEARFRAC("2024-07-01","2023-07-01",1)', 366 / 365.5],
    ['=YEARFRAC("2024-01-31","2024-03-31",{0,2,3,4,5})', [[60 / 360, 60 / 360, 60 / 365, 60 / 360, '#NUM!']]],
  ])
  assert.deepEqual(differences, [])
})

test('working days are counted without weekends and holidays', () => {
  const differences = mismatches(SHEET, [
    ['=NETWORKDAYS(45296,45299)', 2],
    ['=NETWORKDAYS(45299,45296)', -2],
    ['=NETWORKDAYS(45297,45298)', 0],
    ['=NETWORKDAYS(45292,45322,A1:A5)', 21],
    ['=NETWORKDAYS(45292,45322,{45292,#N/A})', '#N/A'],
    ['=NETWORKDAYS(1,1E+12)', 714285714285],
    ['=NETWORKDAYS.INTL(45296,45299,"0000000")', 4],
    ['=NETWORKDAYS.INTL(45296,45299,0)', '#NUM!'],
    ['=NETWORKDAYS.INTL(45296,45299,A4)', '#NUM!'],
    ['=NETWORKDAYS.INTL(45292,45298,{11})', 6],
    ['=NETWORKDAYS.INTL(45292,45298,"1000001",45293)', 4],
    ['=WORKDAY(45296,1)', 45299],
    ['=WORKDAY(45297,0)', 45297],
    ['=WORKDAY(45299,-1)', 45296],
    ['=WORKDAY(45291,2,A1:A5)', 45294],
    ['=WORKDAY(45292,1E+12)', '#NUM!'],
    ['=WORKDAY(10,-100)', '#NUM!'],
    ['=WORKDAY.INTL(45292,1,"1111111")', '#NUM!'],
    ['=WORKDAY.INTL(45292,-3.9,17)', 45288],
  ])
  assert.deepEqual(differences, [])
})
