import assert from 'node:assert/strict'
import { test } from 'node:test'
import { randomFrom } from '../../../engine/analysis/random-numbers.ts'
import { appWithRows, inputsOf, rect } from '../../testing/sheet-fixture.ts'

const CHAPTERS = ['Item|Amount', 'a|10', 'b|20', '1|=SUM(B2:B3)', 'c|30', 'd|40', '2|=SUM(B5:B6)']
const YEAR = new Date().getFullYear()
const ROOMS = ['Hall|Plan|Cost|', 'a|1|2|=SUM(B2:C2)', 'b|3|4|=SUM(B3:C3)', 'Sum|=SUM(B2:B3)|=SUM(C2:C3)|=SUM(D2:D3)']

const MARKS = ['Ann|3|3|=B3*B$2+C3*C$2', 'Bo|2|1|=B4*B$2+C4*C$2', 'Cy|1|2|=B5*B$2+C5*C$2']
const MONTHS = ['2027|Jan|Feb|Mar|Q1|Apr|May|Jun|Q2|Half', 'Income']

test('AutoSum proposes the numbers above, else those to the left', async () => {
  const cases: [rows: string[], active: string, formula: string, selected: string][] = [
    [['1', '2', '3'], 'A5', '=SUM(A1:A3)', 'A1:A3'],
    [['x', '2'], 'A3', '=SUM(A2:A2)', 'A2:A2'],
    [['1|2|x', '3|4|'], 'C2', '=SUM(A2:B2)', 'A2:B2'],
    [['1||'], 'C1', '=SUM()', ''],
    // Formulas without a number belong to the others: the total shows their error, and follows once they have one.
    [['Sum', '1', '="x"*2', '3', '="x"*2'], 'A6', '=SUM(A2:A5)', 'A2:A5'],
    [['Sum', '1', '=""', '3', '=""'], 'A6', '=SUM(A2:A5)', 'A2:A5'],
    [['Weight', '1', '2 kg', '3,5 kg', '4'], 'A6', '=SUM(A2:A5)', 'A2:A5'],
    // Who mends these later has them in the total.
    [['Costs', 'Rent|850', 'Water|31,20', 'Bus|1.200,00', 'Food|420'], 'B6', '=SUM(B2:B5)', 'B2:B5'],
    // Words among the numbers of records don't end them, headings do.
    [['Item|Price', 'a|1', 'b|free', 'c|?', 'd|2', 'e|?'], 'B7', '=SUM(B2:B6)', 'B2:B6'],
    [['Item|Price', 'a|1', 'Item|Price', 'd|2'], 'B5', '=SUM(B4:B4)', 'B4:B4'],
    [['1', 'x', '2'], 'A4', '=SUM(A3:A3)', 'A3:A3'],
    [['Food', '1', '2', 'Rent', '3'], 'A6', '=SUM(A5:A5)', 'A5:A5'],
    // Nor do records whose amount stands in another column, or isn't known; blank rows do.
    [['What|In|Out', 'a||1', 'b|5|', 'c|6|', 'd||2'], 'C7', '=SUM(C2:C5)', 'C2:C5'],
    [['What|In|Out', 'a||1', 'b|5|', 'c||2', 'd|6|'], 'B7', '=SUM(B2:B5)', 'B2:B5'],
    // A day without sales, or an item whose costs of February are open, is no heading either.
    [['Day|Sales', '1/1/2027|4', '1/2/2027|', '1/3/2027|5'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Item|Jan|Feb|Mar', 'a|4|1|8', 'b|3||', 'c|3|7|6'], 'C5', '=SUM(C2:C4)', 'C2:C4'],
    // Those at both ends may get an amount later.
    [['What|In|Out', 'a|5|', 'b|6|', 'c||2', 'd||3'], 'B7', '=SUM(B2:B5)', 'B2:B5'],
    [['Day|In|Out|Left', '1|5||=B2-C2', '2|6|1|=B3-C3', '3|||=B4-C4'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['What|In|Out|Left', 'a|5|1|4', '|||3'], 'B6', '=SUM(B2:B3)', 'B2:B3'],
    [['Day|Sales', '1/1/2027|', '1/2/2027|5', '1/3/2027|6', '1/4/2027|', '1/5/2027|'], 'B8', '=SUM(B2:B6)', 'B2:B6'],
    [['What|In|Out', 'a|5|', 'b||2', 'Total||=SUM(C2:C3)'], 'B5', '=SUM(B2:B3)', 'B2:B3'],
    [['No|What|Who|Weight', '1|a|x|1', '2|b|y|', '3|c|z|2'], 'D5', '=SUM(D2:D4)', 'D2:D4'],
    [['No|What|Price', '1|Roof|', '1.1|a|1', '2|Walls|', '2.1|b|2', '2.2|c|3'], 'C7', '=SUM(C2:C6)', 'C2:C6'],
    [['What|In|Out', '', 'a||1', 'b|5|', 'c|6|'], 'B7', '=SUM(B3:B5)', 'B3:B5'],
    [['Name|Town|Paid', 'Ann|Ulm|50', 'Bo|Ulm|', 'Cy|Ulm|50'], 'C6', '=SUM(C2:C4)', 'C2:C4'],
    [['Name|Paid', 'Ann|50', 'Bo|', 'Cy|50', 'Total'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Day|What|Dues|Rent|Post', '1|a|5||', '2|b|||1', '3|c||7|', '4|d|5||', '5|e|||2'], 'E7', '=SUM(E2:E6)', 'E2:E6'],
    // What the total names begins there; other totals of that name are about others.
    [['Left|9', 'Income|', 'Dues|1', 'Gifts|2', 'Total income'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['a|1', 'b|2', 'Total|=SUM(B1:B2)', 'c|3', 'd|4', 'Total'], 'B6', '=SUM(B4:B5)', 'B4:B5'],
    // Numbers above the headings say something of the whole.
    [['Bill|7|', 'What|Price|Sum', 'a|1|1', 'b|2|2'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['a|1|2', '', 'a|1|2'], 'C4', '=SUM(C3:C3)', 'C3:C3'],
    [CHAPTERS.with(2, 'b|=NA()'), 'B8', '=SUM(B2:B3,B5:B6)', 'B2:B3,B5:B6'],
    // Headings may begin with a number, and become the dates of these payments later.
    [['Name|1st|2nd', 'Ann|50|75', 'Bo|50|', 'Cy|50|75'], 'C5', '=SUM(C2:C4)', 'C2:C4'],
    [['NAME|1ST|2ND', 'Ann|50|', 'Bo|50|', 'Cy|50|'], 'C5', '=SUM(C2:C4)', 'C2:C4'],
    // Years and dates that head numbers aren't added to them.
    [['Post|2026|2027', 'Dues|1300|1999', 'Rent|-640|-660'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Month|Use|2025', 'Jan|5|900', 'Feb|6|910'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [[`Post|${YEAR}`, 'Dues|1300', 'Rent|640'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['Post|Cost', `Rent|${YEAR}`, 'Food|300'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['Rent|2000', 'Food|300'], 'B3', '=SUM(B1:B2)', 'B1:B2'],
    [['Post|2026|2027', 'Dues|1300|', 'Rent|640|'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Item|2026|', '|Plan|Cost', 'a|1|2', 'b|3|4'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['Name|1|2|3|4', 'Ann|8|8|6|4', 'Bo|7|7|7|7'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['|1|2|3', '2025|70|50|80', '2026|60|40|90'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Tax|1|2|3|4|5|6|7', 'a|7|5|8|7|9|2|3', 'b|6|4|9|8|1|1|6'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Tax|1|2|3|4|5|6|7', 'a||5|8|7|9|2|3', 'b|6|4|9|8|1|1|6', 'c|2|4|9|8|1|1|6'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Month|19%|7%', 'Jan|5|6', 'Feb|7|8'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    // A new list repeats them.
    [['In|2026|2027', 'a|5|6', 'Out|2026|2027', 'b|7|8', 'c|9|1'], 'B6', '=SUM(B4:B5)', 'B4:B5'],
    [['In|1/1/2027|2/1/2027', 'a|5|6', 'Out|1/1/2027|2/1/2027', 'b|7|8'], 'C5', '=SUM(C4:C4)', 'C4:C4'],
    [['Name|Oral|Test|Mark', 'Weight|2|1|', ...MARKS], 'B6', '=SUM(B3:B5)', 'B3:B5'],
    // They may stand below names.
    [['Month|Last|This', 'Year|2026|2027', 'Jan|5|6', 'Feb|7|8'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['May|Mo|Tu|We|Th|Fr', 'Name|3|4|5|6|7', 'Ann|8|8|4|8|', 'Bo|6|8|5|8|7'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['Month|Full|Less', 'Rate|19%|7%', 'Jan|5|6', 'Feb|7|8'], 'C5', '=SUM(C3:C4)', 'C3:C4'],
    [['Month|19%|7%', 'Jan|5|', 'Feb|7|'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Name|1|2|3|Mean', 'Ann|8|6|4|=AVERAGE(B2:D2)', 'Bo|7|7|7|=AVERAGE(B3:D3)'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    // The name of a chapter may follow them.
    [['Day|Name|1|2|3|4', 'Club', '3/1/2027|Ann|8|8|6|4', '3/2/2027|Bo|7|7|7|7'], 'C5', '=SUM(C2:C4)', 'C2:C4'],
    // The first record may have amounts that go on like that.
    [['Name|Jan|Feb|Mar|Apr', 'Ann|1|2|3|4', 'Bo|7|7|7|7'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['No|Name|Jan|Feb|Mar', '1|Ann|1|2|3', '2|Bo|7|8|2'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Month|19%|7%|5%|0%', 'Jan|1|2|3|4', 'Feb|7|7|7|7'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['Name|Jan|Feb|Mar|Apr', 'Ann|9|5|5|7', 'Bo|6|4|2|0', 'Cy|9||5|7'], 'C5', '=SUM(C2:C4)', 'C2:C4'],
    [['1/3/2027|Ann|6|5|4', '1/4/2027|Bo|7|8|2'], 'C3', '=SUM(C1:C2)', 'C1:C2'],
    // Cash is counted by coins and notes. The first of some amounts is one of them, also where others are compared to it.
    [['Till|50|20|Sum', 'a|3|4|=B2*B$1+C2*C$1', 'b|5|6|=B3*B$1+C3*C$1'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [
      ['Till|50|20|Sum', 'a|3|4|=SUMPRODUCT(B2:C2,B$1:C$1)', 'b|5|6|=SUMPRODUCT(B3:C3,B$1:C$1)'],
      'C4',
      '=SUM(C2:C3)',
      'C2:C3',
    ],
    [['Safe', 'Till|50|20|Sum', 'a|3|4|=B3*B$2+C3*C$2', 'b|5|6|=B4*B$2+C4*C$2'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['Till|50|20|Sum', 'Shop', 'a|3|4|=B3*B$1+C3*C$1', 'b|5|6|=B4*B$1+C4*C$1'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Cost|EUR|1.08', 'Bed|300|=B2*C$1', 'Food|120|=B3*C$1'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Month|Sales|Bonus', 'Jan|50|', 'Feb|40|=B2*5%', 'Mar|30|=B3*5%'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Month|Sales|Aim', 'Jan|50|', 'Feb|40|=B$2*1.1', 'Mar|30|=B$2*1.2'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Month|Use|Part', 'Jan|50|', 'Feb|40|=B3/B$2', 'Mar|30|=B4/B$2'], 'B5', '=SUM(B2:B4)', 'B2:B4'],
    [['Jan|50|', 'Feb|40|=B2/B$1', 'Mar|30|=B3/B$1'], 'B4', '=SUM(B1:B3)', 'B1:B3'],
    [['Jan|50|Part', 'Feb|40|=B2/B$1', 'Mar|30|=B3/B$1'], 'B4', '=SUM(B1:B3)', 'B1:B3'],
    [['Month|19%|7%', 'Jan|5|0', 'Feb|7|8'], 'C4', '=SUM(C2:C3)', 'C2:C3'],
    [['Ann|60%', 'Bo|0', 'Cy|40%'], 'B4', '=SUM(B1:B3)', 'B1:B3'],
    [['Item|Off', 'a|10%', 'b|0%'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['a|1|2|3', 'b|70|50|80', 'c|60|40|90'], 'C4', '=SUM(C1:C3)', 'C1:C3'],
    [['Rent|old|2000', 'Food|new|300'], 'C3', '=SUM(C1:C2)', 'C1:C2'],
    // Nor are the numbers of records.
    [['Flat|Jan|Feb', '1|85|80', '2|90|95', '4|70|75', '5|70|75'], 'D4', '=SUM(B4:C4)', 'B4:C4'],
    [['1|4', '2|5', '3|6'], 'C1', '=SUM(A1:B1)', 'A1:B1'],
    [['Who|Jan|Feb|Mar', 'Ann||3|9', 'Ben|4|7|2', 'Cy|2|8|5'], 'E2', '=SUM(B2:D2)', 'B2:D2'],
    [['Who|Art|PE', 'Ann|1|4', 'Ben|2|9', 'Cy|3|6'], 'D2', '=SUM(B2:C2)', 'B2:C2'],
    [['In|Out', '1|85', '5|90', '9|70'], 'C3', '=SUM(A3:B3)', 'A3:B3'],
    [['2026|5|6', '2027|7|8'], 'D1', '=SUM(B1:C1)', 'B1:C1'],
    // A day without entries has only its date.
    [['Day|In|Out', '3/1/2027|5|6', '3/2/2027||'], 'D3', '=SUM(B3:C3)', 'B3:C3'],
    // A day off, or a month to come, is no end.
    [['Name|Mon|Tue|Wed|Thu', 'Ann|8||8|'], 'F2', '=SUM(B2:E2)', 'B2:E2'],
    [[...MONTHS, 'a|1|||=SUM(B3:D3)||5||=SUM(F3:H3)'], 'J3', '=SUM(E3,I3)', 'E3,I3'],
    [[...MONTHS, 'a|1|||=B3|5|||=F3|=SUM(E3,I3)', 'b||2||=C4|||6|=H4'], 'J4', '=SUM(E4,I4)', 'E4,I4'],
    [['1/31/2026', '5', '6'], 'A4', '=SUM(A2:A3)', 'A2:A3'],
    [['Week|Mon|Tue', '3/1/2027|7:30|8:00'], 'D2', '=SUM(B2:C2)', 'B2:C2'],
    [['Name|3/1/2027|3/2/2027', 'Ann|7:30|8:00', 'Bo|7:00|9:00'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['8:00|9:00', '5|6', '7|8'], 'A4', '=SUM(A2:A3)', 'A2:A3'],
    [['2000|1', '500|2'], 'A3', '=SUM(A1:A2)', 'A1:A2'],
    [['2026|2027'], 'A2', '=SUM(A1:A1)', 'A1:A1'],
    // Where some numbers are totals of others, these count only there.
    [CHAPTERS, 'B8', '=SUM(B4,B7)', 'B4,B7'],
    [CHAPTERS.map(row => row.replace('SUM(', 'SUBTOTAL(9,')), 'B8', '=SUBTOTAL(9,B2:B7)', 'B2:B7'],
    [['Item|Amount', '1|=SUM(B3:B4)', 'a|10', 'b|20', '2|=B6', 'c|30'], 'B7', '=SUM(B2,B5)', 'B2,B5'],
    [
      ['Item|Amount', 'a|1', 'A|=SUM(B2:B2)', '', 'b|2', 'c|free', 'd|3', 'B|=SUM(B5:B7)'],
      'B10',
      '=SUM(B3,B8)',
      'B3,B8',
    ],
    [['a|1', 'A|=B1', 'b|2', 'c|3', 'B|=B3+B4', 'All|=B2+B5'], 'B7', '=SUM(B6:B6)', 'B6:B6'],
    // Averages and the highest of some numbers are none of them, also where they are as large as their sum.
    [['a|10', 'b|20', 'Most|=MAX(B1:B2)'], 'B4', '=SUM(B1:B2)', 'B1:B2'],
    [['a|0', 'b|0', 'Mean|=AVERAGE(B1:B2)'], 'B4', '=SUM(B1:B2)', 'B1:B2'],
    // A new chapter, and what goes on from a total.
    [CHAPTERS.slice(0, 6), 'B7', '=SUM(B5:B6)', 'B5:B6'],
    [['a|1', 'A|=SUBTOTAL(9,B1:B1)', 'b|2', 'c|3'], 'B5', '=SUBTOTAL(9,B3:B4)', 'B3:B4'],
    [['a|1', 'A|=SUBTOTAL(9,B1:B1)', 'Walls|', 'b|2', 'c|3'], 'B6', '=SUBTOTAL(9,B4:B5)', 'B4:B5'],
    [['a|10', 'b|20', 'Net|=SUM(B1:B2)', 'Tax|=B3*10%', 'Post|5'], 'B6', '=SUM(B3:B5)', 'B3:B5'],
    [['a|9|7%', 'Net|=SUM(B1:B1)', 'Tax|=SUMIF(C1:C1,7%,B1:B1)*7%', 'Total'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['a|10', 'b|20', 'Subtotal|30', 'Post|', 'Total'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['a|10', 'b|20', 'Sum|=SUM(B1:B2)', 'Post|5', 'Total'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['a|1|2', 'Subtotal|=SUM(B1:B1)|=SUM(C1:C1)', 'Post|3|4', 'Total'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['a|x|1', 'b|y|2', 'Total||=SUM(C1:C2)', 'c|z|3'], 'C5', '=SUM(C4:C4)', 'C4:C4'],
    [['a|10', 'b|20', 'Subtotal|=SUM(B1:B2)', 'Post|5'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['a|10', 'b|20', 'Goods|=SUM(B1:B2)', 'Work|500', 'Total'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    // It counts all chapters before that, unless another total has them, or a tax is about the last one alone.
    [[...CHAPTERS, 'Post|5', 'Total'], 'B9', '=SUM(B4,B7:B8)', 'B4,B7:B8'],
    [[...CHAPTERS, 'Post|5', 'Packing|6', 'Total'], 'B10', '=SUM(B4,B7:B9)', 'B4,B7:B9'],
    [
      ['a|1', 'A|=SUM(B1:B1)', 'Roof', 'b|2', 'B|=SUM(B4:B4)', 'c|3', 'd|4', 'Total'],
      'B8',
      '=SUM(B2,B5:B7)',
      'B2,B5:B7',
    ],
    [
      [...CHAPTERS, 'Both|=B4+B7', 'a|1', 'A|=SUM(B9:B9)', 'b|2', 'c|3', 'Total'],
      'B13',
      '=SUM(B8,B10:B12)',
      'B8,B10:B12',
    ],
    [['A|=SUM(B2:B2)', 'a|1', 'B|=SUM(B4:B4)', 'b|2', 'Tax|=(B1+B3)*0.2', 'Total'], 'B6', '=SUM(B1,B3,B5)', 'B1,B3,B5'],
    [['A|=SUM(B2:B2)', 'a|1', 'B|=SUM(B4:B4)', 'b|2', 'Post|3', 'Total'], 'B6', '=SUM(B1,B3,B5)', 'B1,B3,B5'],
    [[...CHAPTERS, 'Garden', 'e|5', 'f|6', 'Total'], 'B11', '=SUM(B9:B10)', 'B9:B10'],
    [[...CHAPTERS.slice(0, 4), 'e|5', 'f|6', 'Total'], 'B7', '=SUM(B5:B6)', 'B5:B6'],
    [[...CHAPTERS, 'Tax|=(B4+B7)*0.2', 'Total'], 'B9', '=SUM(B4,B7:B8)', 'B4,B7:B8'],
    [[...CHAPTERS, 'Tax|=B7*0.2', 'Total'], 'B9', '=SUM(B7:B8)', 'B7:B8'],
    [
      [...CHAPTERS.map(row => row.replace('SUM(', 'SUBTOTAL(9,')), 'Post|5', 'Total'],
      'B9',
      '=SUM(B4,B7:B8)',
      'B4,B7:B8',
    ],
    [[...CHAPTERS.with(3, 'Total|=SUM(B2:B3)'), 'Post|5', 'Total'], 'B9', '=SUM(B7:B8)', 'B7:B8'],
    // Conditions on whole columns read the place of the total, too, which counts the items then.
    [['Amt|No', '10|1', '20|1', '=SUMIF(B:B,1,A:A)', '30|2', '=SUMIF(B:B,2,A:A)'], 'A7', '=SUM(A2:A3,A5)', 'A2:A3,A5'],
    [['a|10', 'b|20', 'Sub Total|=SUM(B1:B2)', 'Post|5'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [['Income|9', 'Costs|5', 'Result|=B1-B2', 'Start|7', 'End'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [
      ['a|9', 'In|=SUM(B1:B1)', 'b|5', 'Out|=SUM(B3:B3)', 'Result|=B2-B4', 'Start|7', 'End'],
      'B7',
      '=SUM(B5:B6)',
      'B5:B6',
    ],
    // A column that is yet to be filled is added up as those beside it; one for totals is not.
    [['Post|Plan', 'Dues|', 'Gifts|', 'Total'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['Post|Jan|Feb|Sum', 'Dues', 'Gifts'], 'D2', '=SUM(B2:C2)', 'B2:C2'],
    [['No|Post|Jan|Feb|Sum', '1|Dues', '2|Gifts'], 'E2', '=SUM(C2:D2)', 'C2:D2'],
    [['a|1', 'b|2', 'Subtotal|=SUM(B1:B2)', 'Post|', 'Total'], 'B5', '=SUM(B3:B4)', 'B3:B4'],
    [[...MONTHS, 'a|1||2|=SUM(B3:D3)|'], 'I3', '=SUM(F3:H3)', 'F3:H3'],
    [['Paid|Extra', '5|', '6|', '=SUM(A2:A3)|'], 'B4', '=SUM(B2:B3)', 'B2:B3'],
    [['Jan|Feb|Total', '5|1|', '6|2|', '=SUM(A2:A3)|=SUM(B2:B3)|'], 'C4', '=SUM(A4:B4)', 'A4:B4'],
    [['Jan|Feb|', '5|1|', '6|2|', '=SUM(A2:A3)|=SUM(B2:B3)|'], 'C4', '=SUM(A4:B4)', 'A4:B4'],
    [['1|2|3|=SUM(A1:C1)|4|5'], 'G1', '=SUM(E1:F1)', 'E1:F1'],
    // Each record gets its own total, one after the other; the row below them adds up the totals.
    [['Food|1|2|=SUM(B1:C1)', 'Rent|4|5'], 'D2', '=SUM(B2:C2)', 'B2:C2'],
    [['Food|1|2|=SUM(B1:C1)', 'Rent|4|5|=SUM(B2:C2)', 'Car||5'], 'D3', '=SUM(B3:C3)', 'B3:C3'],
    [['Food|1|2|=SUM(B1:C1)|3|4|=SUM(E1:F1)', 'Rent|||=SUM(B2:C2)', 'Total'], 'G2', '=SUM(E2:F2)', 'E2:F2'],
    [['Food|1|2|=SUM(B1:C1)', 'Rent|', 'Car|4|5'], 'D2', '=SUM(B2:C2)', 'B2:C2'],
    [['Food|1|2|=SUM(B1:C1)', 'Rent|4|5|=SUM(B2:C2)'], 'D3', '=SUM(D1:D2)', 'D1:D2'],
    [['Food|1|2|=SUM(B1:C1)', 'Rent|4|5|=SUM(B2:C2)', 'All|=SUM(B1:B2)|'], 'D3', '=SUM(D1:D2)', 'D1:D2'],
    // So do rows that calculate with the totals.
    [[...ROOMS, 'Rate|2|3', 'Price|=B4*B5|=C4*C5'], 'D6', '=SUM(B6:C6)', 'B6:C6'],
    [[...ROOMS, 'Tax|=B4*7%|=C4*7%'], 'D5', '=SUM(B5:C5)', 'B5:C5'],
    [['Day|Tin|Oil|All in', '1|7|9|', 'Rate|2|3|', 'Price|=B2*B3|=C2*C3'], 'D4', '=SUM(B4:C4)', 'B4:C4'],
    [['A|1|2||=SUM(B1:C1)', 'B|4|5||=SUM(B2:C2)', 'Total|||=C2/C1|'], 'E3', '=SUM(E1:E2)', 'E1:E2'],
    // What the second room has cost isn't known yet; its total isn't that of the first one.
    [[...ROOMS, 'Bath', 'c|3|', 'd|4|', 'Sum|=SUM(B6:B7)|'], 'C8', '=SUM(C6:C7)', 'C6:C7'],
    [[...ROOMS, 'Bath', 'c|3|4|'], 'D6', '=SUM(B6:C6)', 'B6:C6'],
    [[...ROOMS, 'Bath', 'c|3||'], 'D6', '=SUM(B6:C6)', 'B6:C6'],
    [['A|1', 'Sum|=SUM(B1:B1)', 'B|', 'Sum'], 'B4', '=SUM(B3:B3)', 'B3:B3'],
    [['Item|Plan|Cost', 'a|1|', 'Sum|=SUM(B2:B2)|'], 'C3', '=SUM(C2:C2)', 'C2:C2'],
    [[...ROOMS, 'Bath', 'c|3|4', 'Sum|=SUM(B6:B6)|=SUM(C6:C6)', 'All|=B4+B7|'], 'C8', '=SUM(C4,C7)', 'C4,C7'],
    [[...ROOMS, 'Bath', 'c|3|', 'd|4|', 'Sum|=SUM(B6:B7)|=SUM(C6:C7)', 'All'], 'C9', '=SUM(C4,C8)', 'C4,C8'],
    [['A|=SUM(B2:B2)|=SUM(C2:C2)', 'a|1|', 'B|=SUM(B4:B4)|=SUM(C4:C4)', 'b|2|', 'All'], 'C5', '=SUM(C1,C3)', 'C1,C3'],
    [['1|2|=SUM(A1:B1)|4|5|=SUM(D1:E1)'], 'G1', '=SUM(C1,F1)', 'C1,F1'],
  ]
  for (const [rows, active, formula, selected] of cases) {
    const app = appWithRows(...rows)
    let text = ''
    app.editor.begin = ({ initial = '' } = {}) => {
      text = initial
      return true
    }
    let marked = ''
    const input = { setSelectionRange: (from: number, to: number) => (marked = text.slice(from, to)) }
    Object.defineProperty(app.editor, 'input', { value: input })
    app.setSelection(rect(active))
    await app.autoSum()
    assert.deepEqual([text, marked], [formula, selected])
  }
})

test('AutoSum of selected cells writes beside them, and asks before it replaces anything', async () => {
  const cases: [rows: string[], selected: string, area: string, result: string[], answer?: boolean][] = [
    [['1|2', '3|4'], 'A1:B3', 'A3:B4', ['=MAX(A1:A2)|=MAX(B1:B2)', '|']],
    [['1|2', '3|4'], 'A1:B2', 'A3:B3', ['=MAX(A1:A2)|=MAX(B1:B2)']],
    [['1|2'], 'A1:B1', 'C1', ['=MAX(A1:B1)']],
    [['1|2||', 'a|b|c|d'], 'A1:C1', 'A1:D1', ['1|2|=MAX(A1:B1)|']],
    // A blank row or column beside the numbers takes their totals itself.
    [['1|x|2|9', '3||4|9', '|||9'], 'A3:C3', 'A3:D3', ['=MAX(A1:A2)||=MAX(C1:C2)|9']],
    [[...ROOMS, 'Bath', 'c|3|', 'd|4|', 'Sum||'], 'B8:C8', 'B8:C8', ['=MAX(B6:B7)|=MAX(C6:C7)']],
    [[...ROOMS, '', 'Bath', 'c|3|', 'd|4|', 'Sum||'], 'B9:C9', 'B9:C9', ['=MAX(B7:B8)|=MAX(C7:C8)']],
    [['|Jan|Feb|Mar|Apr', 'a|4|5||', 'b||3||2'], 'B4:E4', 'B4:D4', ['=MAX(B2:B3)|=MAX(C2:C3)|=MAX(D2:D3)']],
    [['1|2|', 'x||', '3|4|', '9||9'], 'C1:C3', 'C1:C4', ['=MAX(A1:B1)', '', '=MAX(A3:B3)', '9']],
    // Months without a bill are no end; what stands before the numbers of all rows is.
    [['a|1||3|', 'b||2||', 'c|1||4|', 'd||||'], 'E1:E4', 'E1:E4', ['=MAX(B1:D1)', '=MAX(B2:D2)', '=MAX(B3:D3)', '']],
    [['Flat|Jan|Feb', '1|8|8', '2|9|', '3|7|5'], 'D2:D4', 'D2:D4', ['=MAX(B2:C2)', '=MAX(B3:C3)', '=MAX(B4:C4)']],
    [['1|=A1|3||', '1|=A2||4|'], 'E1:E2', 'E1:E2', ['=MAX(A1:D1)', '=MAX(A2:D2)']],
    [['1|2|=SUM(A1:B1)|3||', '1|2|=SUM(A2:B2)||4|'], 'F1:F2', 'F1:F2', ['=MAX(D1:E1)', '=MAX(D2:E2)']],
    [['1|2', '3|4'], 'A1:C3', 'A1:C3', ['1|2|=MAX(A1:B1)', '3|4|=MAX(A2:B2)', '=MAX(A1:A2)|=MAX(B1:B2)|=MAX(A1:B2)']],
    [['Plan|Cost', '1|', '3|'], 'A2:B4', 'A2:B4', ['1|', '3|', '=MAX(A2:A3)|=MAX(B2:B3)']],
    [['1|2', '3|4'], 'A1:C2', 'C1:C3', ['=MAX(A1:B1)', '=MAX(A2:B2)', '']],
    [['1|2', '3|4', '=SUM(A1:A2)|=SUM(B1:B2)', '5|6'], 'A1:B4', 'A5:B5', ['=MAX(A1:A2,A4)|=MAX(B1:B2,B4)']],
    // A whole list: its headings are no numbers, years neither, and get no totals.
    [
      ['Item|2026|2027', 'a|1|2', 'b|3|4'],
      'A1:D4',
      'A1:D4',
      ['Item|2026|2027|', 'a|1|2|=MAX(B2:C2)', 'b|3|4|=MAX(B3:C3)', '|=MAX(B2:B3)|=MAX(C2:C3)|=MAX(B2:C3)'],
    ],
    [
      ['Name|1/1/2027|2/1/2027|3/1/2027|4/1/2027', 'Ann|1|2|3|4', 'Bo|7|7|7|7'],
      'B2:E4',
      'B4:E4',
      ['=MAX(B2:B3)|=MAX(C2:C3)|=MAX(D2:D3)|=MAX(E2:E3)'],
    ],
    [['2026|5', '2027|7'], 'A1:B2', 'A3:B3', ['|=MAX(B1:B2)']],
    // Nor do the numbers of records, and remarks; who hasn't paid yet keeps the row.
    [['No|Who|Paid', '1|a|5', '', '2|b|', '3|c|6'], 'A1:C5', 'A6:C6', ['||=MAX(C2:C5)']],
    [['No|Who|Paid', '1|a|5', '2|b|'], 'C2:C3', 'C3:C4', ['', '=MAX(C2:C3)']],
    [['1|2', '3|4', 'x|'], 'A1:B2', 'A3:B3', ['x|'], false],
    [['1|2', '3|4', 'x|'], 'A1:B2', 'A3:B3', ['=MAX(A1:A2)|=MAX(B1:B2)'], true],
  ]
  for (const [rows, selected, area, result, answer] of cases) {
    const app = appWithRows(...rows)
    let asked: boolean | undefined
    app.dialogs.confirm = async () => {
      asked = answer
      return answer === true
    }
    app.setSelection(rect(selected))
    await app.autoSum('MAX')
    assert.deepEqual([inputsOf(app, area), asked], [result, answer])
  }
})

test('the sum in the corner of a block is that of the sums above it, and counts every number once', async () => {
  const cases: [rows: string[], selected: string, corner: string, value: number][] = [
    [['1|2', '3|4'], 'A1:C3', '=SUM(C1:C2)', 10],
    [['1|2', '3|4', '=SUM(A1:A2)|=SUM(B1:B2)', '5|6'], 'A1:C5', '=SUM(C3:C4)', 21],
    [['1|2', '3|4', '=SUBTOTAL(9,A1:A2)|=SUBTOTAL(9,B1:B2)', '5|6'], 'A1:C5', '=SUBTOTAL(9,A1:B4)', 21],
  ]
  for (const [rows, selected, corner, value] of cases) {
    const app = appWithRows(...rows)
    app.setSelection(rect(selected))
    await app.autoSum()
    assert.deepEqual([inputsOf(app, `C${selected.at(-1)}`), app.sheet.getValue(rows.length, 2)], [[corner], value])
  }
})

test('the row of totals below a list leaves its dates out', async () => {
  const app = appWithRows('Day|Hours|Paid|Rate', '3/1/2027|7:30|3/31/2027|20', '3/2/2027|8:00|4/30/2027|20')
  app.setSelection(rect('A4:D4'))
  await app.autoSum()
  assert.deepEqual(inputsOf(app, 'A4:D4'), ['|=SUM(B2:B3)||=SUM(D2:D3)'])
})

test('columns grow for totals of selected cells that would not show', async () => {
  const app = appWithRows('$900,000.50|1', '$800,000.25|2')
  app.setSelection(rect('A3:B3'))
  await app.autoSum()
  assert.deepEqual([...app.sheet.colWidths], [[0, 97]])
  app.doUndo()
  assert.deepEqual([...app.sheet.colWidths], [])
})

test('under a filter AutoSum adds up what shows, and asks before it replaces what the cell holds', async () => {
  const app = appWithRows('Item|Amount', 'a|10', 'b|20', '1|=SUM(B2:B3)', 'c|30', 'Note|text')
  app.sheet.filteredRows.add(1)
  app.setSelection(rect('B2:B5'))
  const questions: string[] = []
  app.dialogs.confirm = async question => questions.push(question) > 1
  await app.autoSum()
  assert.deepEqual([inputsOf(app, 'B6:B6'), questions.length], [['text'], 1])
  await app.autoSum()
  assert.deepEqual([inputsOf(app, 'B6:B6'), app.sheet.getValue(5, 1)], [['=SUBTOTAL(9,B2:B3,B5)'], 50])
  app.setSelection(rect('A2:C5'))
  await app.autoSum()
  // Hidden rows get none.
  assert.deepEqual(inputsOf(app, 'C2:C5'), ['', '=SUM(A3:B3)', '=SUM(A4:B4)', '=SUM(A5:B5)'])
  let begun = false
  app.editor.begin = () => (begun = true)
  app.dialogs.confirm = async () => false
  app.setSelection(rect('A2'))
  await app.autoSum()
  assert.equal(begun, false)
})

test("in a table's total row AutoSum leaves out what the filter hides, as the total beside it does", async () => {
  const app = appWithRows('Item|Gross|Net', 'a|12|10', 'b|24|20', 'c|36|30', '||')
  const { sheet } = app
  app.doCreateTable(rect('A1:C4'), true, null)
  app.setSelection(rect('A2'))
  app.toggleTotalRow()
  app.setSelection(rect('B2:B4'))
  await app.autoSum()
  assert.deepEqual(inputsOf(app, 'B5:C5'), ['=SUBTOTAL(9,B2:B4)|=SUBTOTAL(109,[Net])'])
  app.setFilterCriteria(0, { values: ['a', 'b'] })
  assert.deepEqual([sheet.getValue(4, 1), sheet.getValue(4, 2)], [36, 30])
})

test('totals of selected cells go to all grouped sheets', async () => {
  const app = appWithRows('1|2', '3|4')
  const other = app.wb.copySheet(app.sheet, 1)
  app.setGroup([other.uid])
  app.setSelection(rect('A1:B3'))
  await app.autoSum()
  const totals = app.wb.sheets.map(sheet => [sheet.getValue(2, 0), sheet.getValue(2, 1)])
  assert.deepEqual(totals, [
    [4, 6],
    [4, 6],
  ])
  assert.equal(app.isGrouped(), true)
})

test('in statements by groups every number counts once in the total of its group and of all, also one that comes later', async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const random = randomFrom(seed)
    const pick = <T>(...choices: readonly T[]): T => choices[Math.floor(random() * choices.length)]!
    const [parted, name, blanks] = [pick(true, false), pick('Total X', 'X total', 'Total', 'Sum'), pick(0, 0.2, 0.5)]
    const label = pick(['Post'], ['Post', 'Note'])
    const headings = pick(['Plan', 'Cost', 'Left'], ['2026', '2027', '2028'], [String(YEAR), 'Plan', 'Last'], ['Plan'])
    const rows = [...pick([], ['Accounts'], ['Accounts', '']), [...label, ...headings].join('|')]
    const groups: { first: number; total: number }[] = []
    for (const group of ['Income', 'Costs', 'Events'].slice(0, pick(1, 2, 3))) {
      if (parted && groups.length > 0) rows.push('')
      rows.push(group)
      const first = rows.length
      for (let items = pick(1, 2, 5); items > 0; items--) {
        const amounts = headings.map(() => (random() < blanks ? '' : Math.floor(random() * 900) + 3))
        rows.push([...label.map(text => `${text} ${items}`), ...amounts].join('|'))
      }
      groups.push({ first, total: rows.length })
      rows.push(name.replace('X', group.toLowerCase()))
    }
    const all = groups.length > 1 ? rows.push(...pick([], ['']), 'All') - 1 : null

    const app = appWithRows(...rows)
    const { sheet, wb } = app
    app.editor.begin = ({ initial = '' } = {}) => {
      wb.setInput(sheet, app.sel.active.r, app.sel.active.c, initial)
      return true
    }
    Object.defineProperty(app.editor, 'input', { value: { setSelectionRange: () => {} } })
    const columns = headings.map((_, i) => label.length + i)
    const isAtOnce = pick(true, false)
    for (const r of [...groups.map(({ total }) => total), ...(all === null ? [] : [all])]) {
      for (const c of isAtOnce ? columns.slice(0, 1) : columns) {
        app.setSelection({ r1: r, c1: c, r2: r, c2: isAtOnce ? columns.at(-1)! : c })
        await app.autoSum()
      }
    }
    const check = (): void => {
      for (const c of columns) {
        let sum = 0
        const sumOf = ({ first, total }: { first: number; total: number }): number =>
          sheet
            .iterValues({ r1: first, c1: c, r2: total - 1, c2: c })
            .reduce((all, [, , value]) => all + Number(value), 0)
        const told = `seed ${seed}, column ${c + 1} of\n${inputsOf(app, `A1:F${rows.length}`).join('\n')}`
        for (const group of groups) {
          assert.equal(sheet.getValue(group.total, c), sumOf(group), told)
          sum += sumOf(group)
        }
        if (all !== null) assert.equal(sheet.getValue(all, c), sum, told)
      }
    }
    check()
    for (const { first, total } of groups) {
      for (const c of columns)
        for (let r = first; r < total; r++) if (!sheet.getCell(r, c)) wb.setInput(sheet, r, c, '7')
    }
    check()
  }
})
