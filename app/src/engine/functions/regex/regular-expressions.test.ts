import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../formula-cases.ts'

test('regular expressions test, extract and replace', () => {
  const differences = mismatches(
    [],
    [
      ['=REGEXTEST("abc123","[0-9]+")', true],
      ['=REGEXTEST("abc123","^[0-9]+$")', false],
      ['=REGEXTEST("a","(")', '#VALUE!'],
      ['=REGEXTEST("abc","ABC",0.5)', '#VALUE!'],
      ['=REGEXTEST("abc",{"(?i)ABC"})', true],
      ['=REGEXTEST("abc","ABC",1)', true],
      ['=REGEXTEST("a-b","a\\-b")', true],
      ['=REGEXTEST(0.1+0.2,"^0\\.3$")', true],
      ['=REGEXTEST({"a1","b"},"\\d")', [[true, false]]],
      ['=REGEXTEST(REPT("a",30000)&"!","^(a+)+$")', false],
      ['=REGEXTEST(REPT("a",30000),"^(a*)*\\1b")', '#CALC!'],
      ['=REGEXEXTRACT("a1b22c333","[0-9]+")', '1'],
      ['=REGEXEXTRACT("a1b22c333","[0-9]+",1)', [['1', '22', '333']]],
      ['=REGEXEXTRACT("a1b22c333","[0-9]+",2)', '#N/A'],
      ['=REGEXEXTRACT("a1b22c333","([a-z])([0-9]+)(x)?",2)', [['a', '1', '']]],
      ['=REGEXEXTRACT("a1","[0-9]+",3)', '#VALUE!'],
      ['=REGEXEXTRACT("abc","[0-9]+")', '#N/A'],
      ['=REGEXREPLACE("a1b22c333","[0-9]+","X")', 'aXbXcX'],
      ['=REGEXREPLACE("a1b22c333","[0-9]+","X",2)', 'a1bXc333'],
      ['=REGEXREPLACE("a1b22c333","[0-9]+","X",-1)', 'a1b22cX'],
      ['=REGEXREPLACE("a1b22c333","[0-9]+","X",4)', 'a1b22c333'],
      ['=REGEXREPLACE("a1b22c333","[0-9]+","[$&]")', 'a[1]b[22]c[333]'],
      ['=REGEXREPLACE("ab","(?<=a)b","X",1)', 'aX'],
      ['=REGEXREPLACE("Ann Lee","(?<first>\\w+) (\\w+)","$2, $<first>$$$3$12")', 'Lee, Ann$$3Ann2'],
      ['=REGEXREPLACE("ab","","-")', '-a-b-'],
      ['=REGEXREPLACE("abc","b","<$`|$\'>")', 'a<a|c>c'],
      ['=REGEXREPLACE(#N/A,"(","")', '#N/A'],
    ],
  )
  assert.deepEqual(differences, [])
})
