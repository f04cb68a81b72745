import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../formula-cases.ts'

const SHEET = [['a', 'x'], ['b', true], [null], ["'"], [5]]

test('characters are taken and counted as people count them', () => {
  const differences = mismatches(SHEET, [
    ['=LEN("😀b")', 2],
    ['=LEFT("😀b")', '😀'],
    ['=LEFT("abc",A3)', 'a'],
    ['=LEFT("abc",-1)', '#VALUE!'],
    ['=LEFT("abc",9)', 'abc'],
    ['=LEFT(123.50,4)', '123.'],
    ['=LEFT(0.1+0.2,9)', '0.3'],
    ['=LEFT({"abc","de"},2)', [['ab', 'de']]],
    ['=LEFT(NA(),-1)', '#N/A'],
    ['=LEFT()', '#VALUE!'],
    ['=RIGHT("abc",0.5)', ''],
    ['=RIGHT("ab😀",2)', 'b😀'],
    ['=MID("abc",0.5,1)', '#VALUE!'],
    ['=MID("abc",1.9,1)', 'a'],
    ['=MID("abc",5,1)', ''],
    ['=MID("x😀yz",3,1)', 'y'],
    ['=FIND("b","😀b")', 2],
    ['=MID("😀b",FIND("b","😀b"),1)', 'b'],
    ['=FIND("","abc",2)', 2],
    ['=FIND("a","abc",5)', '#VALUE!'],
    ['=FIND("A","abc")', '#VALUE!'],
    ['=FIND("a","banana",3)', 4],
    ['=SEARCH("a?c","xxABC")', 3],
    ['=SEARCH("~*","a*b")', 2],
    ['=SEARCH("b","abcb",3)', 4],
    ['=SEARCH("*c","abc")', 1],
    ['=SEARCH("?b","😀b")', 1],
    ['=SEARCH("b*d*c","abcdbxc")', 2],
    ['=SEARCH("b*d*c","abcdb")', '#VALUE!'],
    ['=SEARCH("É","caf"&"é")', 4],
    ['=SEARCH("~","a~b")', 2],
    ['=LEN(REPT("ab",16383))', 32766],
  ])
  assert.deepEqual(differences, [])
})

test('texts are tidied, repeated and replaced in', () => {
  const differences = mismatches(SHEET, [
    ['=TRIM("  a   b  ")', 'a b'],
    ['=TRIM("a"&CHAR(9)&"b"&UNICHAR(160))', 'a\tb'],
    ['=CLEAN("a"&CHAR(10)&"b"&CHAR(7))', 'ab'],
    ['=UPPER("straße")', 'STRASSE'],
    ['=PROPER("o\'neil 2nd-place")', "O'Neil 2Nd-Place"],
    ['=PROPER("ÉCOLE – “été”")', 'École – “Été”'],
    ['=SUBSTITUTE("aaaa","aa","X")', 'XX'],
    ['=SUBSTITUTE("aaaa","aa",)&LEFT("abc",)&FIXED(1234.5,,TRUE)', '1235'],
    ['=SUBSTITUTE("aaaa","aa","X",2)', 'aXa'],
    ['=SUBSTITUTE("aaaa","aa","X",9)', 'aaaa'],
    ['=SUBSTITUTE("abc","","X",0)', 'abc'],
    ['=SUBSTITUTE("abc","b","$&")', 'a$&c'],
    ['=SUBSTITUTE("abc","b","",A3)', '#VALUE!'],
    ['=REPLACE("abcdef",2,3,"-")', 'a-ef'],
    ['=REPLACE("x😀yz",2,1,"-")', 'x-yz'],
    ['=REPLACE("abc",9,1,"d")', 'abcd'],
    ['=REPLACE("abc",0,1,"d")', '#VALUE!'],
    ['=REPT("abc",10922.5)', '#VALUE!'],
    ['=REPT("",1E+300)', ''],
    ['=EXACT("a","A")', false],
  ])
  assert.deepEqual(differences, [])
})

test('values are joined', () => {
  const differences = mismatches(SHEET, [
    ['=CONCAT(A1:B2,1.5)', 'axbTRUE1.5'],
    ['=CONCAT({"a",#N/A,"b"})', '#N/A'],
    ['=CONCATENATE(A1:A2,"!")', [['a!'], ['b!']]],
    ['=TEXTJOIN("-",FALSE,"a","","b")', 'a--b'],
    ['=TEXTJOIN("-",TRUE,A1:A5)', 'a-b-5'],
    ['=TEXTJOIN({"-","+"},TRUE,"a","b","c","d")', 'a-b+c-d'],
    ['=TEXTJOIN("",TRUE,REPT("a",32767),"b")', '#CALC!'],
    ['=TEXTJOIN(#REF!,NA(),1/0)', '#REF!'],
    ['=VALUETOTEXT("a""b",1)', '"a""b"'],
    ['=VALUETOTEXT(1.5)', '1.5'],
    ['=VALUETOTEXT("a",NA())', '#N/A'],
    ['=ARRAYTOTEXT({1,"a";TRUE,#N/A})', '1, a, TRUE, #N/A'],
    ['=ARRAYTOTEXT({1,"a""";TRUE,#N/A},1)', '{1,"a""";TRUE,#N/A}'],
  ])
  assert.deepEqual(differences, [])
})

test('texts are cut at delimiters', () => {
  const differences = mismatches(SHEET, [
    ['=TEXTBEFORE("a,b,c",",",-1)', 'a,b'],
    ['=TEXTAFTER("a,b,c",",",2)', 'c'],
    ['=TEXTBEFORE("abc","x")', '#N/A'],
    ['=TEXTBEFORE("abc","x",,,,"none")', 'none'],
    ['=TEXTBEFORE("abc","x",1,0,1)', 'abc'],
    ['=TEXTAFTER("abc","x",-1,0,1)', 'abc'],
    ['=TEXTAFTER("aXbxc","x",2,1)', 'c'],
    ['=TEXTBEFORE("a;b,c",{",",";"})', 'a'],
    ['=TEXTBEFORE("abc","b",0)', '#VALUE!'],
    ['=TEXTBEFORE("abc","b",A3)', '#VALUE!'],
    ['=TEXTBEFORE("a,b,c",",",1.5)', '#VALUE!'],
    ['=TEXTBEFORE({"a-b";"cd-e"},"-")', [['a'], ['cd']]],
    [
      '=TEXTSPLIT("a,b;c",",",";")',
      [
        ['a', 'b'],
        ['c', '#N/A'],
      ],
    ],
    [
      '=TEXTSPLIT("a,b;c",",",";",,,"")',
      [
        ['a', 'b'],
        ['c', ''],
      ],
    ],
    ['=TEXTSPLIT(",,",",",,TRUE)', '#CALC!'],
    ['=TEXTSPLIT("1x2X3","x",,,1)', [['1', '2', '3']]],
    ['=TEXTSPLIT("a--b-c",{"-","--"})', [['a', '', 'b', 'c']]],
  ])
  assert.deepEqual(differences, [])
})

test('numbers and characters become text and come back', () => {
  const differences = mismatches(SHEET, [
    ['=TEXT("3","0.00")', '3.00'],
    ['=TEXT(1234.567,"#,##0.0")', '1,234.6'],
    ['=TEXT(TRUE,"0.00")', 'TRUE'],
    ['=TEXT(45351,"yyyy-mm-dd")', '2024-02-29'],
    ['=TEXT(A3,"0.0")', '0.0'],
    ['=TEXT("abc","0")', 'abc'],
    ['=TEXT(,"0.0")', ''],
    ['=TEXT(1/0,#N/A)', '#N/A'],
    ['=VALUE("1,234")', 1234],
    ['=VALUE("0,040")', '#VALUE!'],
    ['=-"0,912"', '#VALUE!'],
    ['=VALUE("Jan 05, 2024")', 45296],
    ['=VALUE(" 50% ")', 0.5],
    ['=VALUE("(7)")', -7],
    ['=VALUE("12:00")', 0.5],
    ['=VALUE("")', '#VALUE!'],
    ['=VALUE(TRUE)', '#VALUE!'],
    ['=VALUE(A3)', '#VALUE!'],
    ['=NUMBERVALUE("1.234,5",",",".")', 1234.5],
    ['=NUMBERVALUE("12%%")', 0.0012],
    ['=NUMBERVALUE(" 1 000 ")', 1000],
    ['=NUMBERVALUE("")', 0],
    ['=NUMBERVALUE("2.5","")', 2.5],
    ['=NUMBERVALUE("1.2.3")', '#VALUE!'],
    ['=FIXED(1234.567)', '1,234.57'],
    ['=FIXED(1234.567,-1)', '1,235'],
    ['=FIXED(1234.567,A3)', '1,234.57'],
    ['=FIXED(1234.567,1,TRUE)', '1234.6'],
    ['=FIXED(1,101)', '#CALC!'],
    ['=DOLLAR(-1234.5)', '($1,234.50)'],
    ['=DOLLAR(0.5,0)', '$1'],
    ['=CHAR(65)', 'A'],
    ['=CHAR(256)', '#VALUE!'],
    ['=CHAR(128)&CHAR(133)&CHAR(150)&CHAR(159)&CHAR(160)&CHAR(233)', '€…–Ÿ\u00a0é'],
    ['=SUM(--(CODE(CHAR(SEQUENCE(255)))=SEQUENCE(255)))', 255],
    ['=CODE("€")', 128],
    ['=CODE("Ω")', 937],
    ['=CODE("😀")', 55357],
    ['=UNICODE("😀")', 128512],
    ['=UNICHAR(128512)', '😀'],
    ['=UNICHAR(1114112)', '#VALUE!'],
    ['=CODE("")', '#VALUE!'],
    ['=T(A5)', ''],
    ['=T(A1)', 'a'],
    ['=T(A1:A2)', '#VALUE!'],
  ])
  assert.deepEqual(differences, [])
})
