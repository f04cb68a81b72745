import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp, memoryHost, messagesOf } from '../../testing/headless.ts'

test('a link that is stored counts before that of a formula', () => {
  const cases: [formula: string, link: string | null, stored?: string][] = [
    ['=HYPERLINK("#Sheet1!B5","there")', '#Sheet1!B5'],
    ['=hyperlink(A1)', 'https://example.com'],
    ['=HYPERLINK(5)', null],
    ['=HYPERLINK("a")&"b"', null],
    ['=HYPERLINK(1/0)', null],
    // Lists have it under a condition.
    ['=IF(A1="","",HYPERLINK(A1&"/1","Open"))', 'https://example.com/1'],
    ['=IF(A1<>"","",HYPERLINK(A1))', null],
    ['=IF(A2="",(HYPERLINK(A1)))', 'https://example.com'],
    ['=IF(A2<>"",HYPERLINK(A1))', null],
    ['=IF(1/0,HYPERLINK(A1),HYPERLINK(A1))', null],
    ['=IFERROR(HYPERLINK(A1&"/a",1/0),HYPERLINK(A1&"/b"))', 'https://example.com/b'],
    ['=IFNA(HYPERLINK(A1),"none")', 'https://example.com'],
    ['=IFS(A1="","",TRUE,IFERROR(HYPERLINK(A1),""))', 'https://example.com'],
    ['=CHOOSE(2,"none",HYPERLINK(A1))', 'https://example.com'],
    ['=CHOOSE(5/2,"none",HYPERLINK(A1))', 'https://example.com'],
    ['=SWITCH(1,2,"none",1,HYPERLINK(A1),"")', 'https://example.com'],
    ['=SWITCH(A1,"x","none",HYPERLINK(A1))', 'https://example.com'],
    ['=IF(LEN(HYPERLINK(A1))>3,"long","short")', null],
    ['=HYPERLINK("a")', 'https://stored.example', 'https://stored.example'],
  ]
  for (const [formula, link, stored] of cases) {
    const app = headlessApp()
    app.wb.setInput(app.sheet, 0, 0, 'https://example.com')
    app.wb.setInput(app.sheet, 1, 1, formula)
    if (stored) app.sheet.links.set(16_385, stored)
    assert.equal(app.linkAt(1, 1), link, formula)
  }
})

test('only web and mail addresses open without a question, and programs never', async () => {
  const cases: [link: string, outcome: 'opened' | 'asked' | 'refused'][] = [
    ['https://example.com/setup.exe', 'opened'],
    ['MAILTO:ada@example.org', 'opened'],
    ['C:\\Reports\\2024.xlsx', 'asked'],
    ['\\\\server\\share\\plan #2.pdf', 'asked'],
    ['file:///home/ada/notes.txt', 'asked'],
    ['C:\\Windows\\System32\\CMD.EXE', 'refused'],
    ['C:\\a#b.exe', 'refused'],
    ['run.bat . ', 'refused'],
    ['run.exe::$DATA', 'refused'],
    ['file:///C:/run%2Eexe?x=1', 'refused'],
    ['ms-settings:display', 'refused'],
    ['javascript:alert(1)', 'refused'],
  ]
  for (const [link, outcome] of cases) {
    const happened: string[] = []
    const host = Object.assign(memoryHost(), {
      openExternal: async (target: string) => happened.push(target) && (true as const),
    })
    const app = headlessApp(host)
    Object.assign(app.dialogs, {
      confirm: async (text: string) => text.includes(link.trim()) && happened.push('asked'),
    })
    app.sheet.links.set(0, link)
    app.followLink(0, 0)
    await new Promise(setImmediate)
    const expected = { opened: [link], asked: ['asked', link], refused: [] }[outcome]
    assert.deepEqual([happened, messagesOf(app).length], [expected, outcome === 'refused' ? 1 : 0], link)
  }
})

test('a link that nothing can open says so', async () => {
  const refusal = 'No program on this computer can open this.'
  const app = headlessApp(Object.assign(memoryHost(), { openExternal: () => Promise.reject(new Error(refusal)) }))
  app.sheet.links.set(0, 'https://example.com')
  app.followLink(0, 0)
  await new Promise(setImmediate)
  assert.deepEqual(messagesOf(app), [refusal])
  // So does the button that begins an email.
  await app.dialogs.openAddress('mailto:')
  assert.deepEqual(messagesOf(app), [refusal, refusal])
})

test('a link into the workbook selects its place, and never makes a name', async () => {
  const app = headlessApp()
  app.wb.addSheet('My Plan')
  app.sheet.links.set(0, "#'My Plan'!B5:C6").set(1, '#NoSuchName')
  app.followLink(0, 1)
  await new Promise(setImmediate)
  assert.deepEqual([messagesOf(app), app.wb.names.size], [["Reference isn't valid."], 0])
  app.followLink(0, 0)
  assert.deepEqual([app.sheet.name, app.range], ['My Plan', { r1: 4, c1: 1, r2: 5, c2: 2 }])
})
