import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openKit } from '../../../e2e/kit.ts'

const ITEMS = ['Ann Lee', 'Ann Ray', 'Bob', 'Cy']

test('who searches a list to tick gets what is ticked there, with what was picked before', async () => {
  const page = await openKit()
  const cases: [name: string, ticked: string, clicks: string[], chosen: string][] = [
    ['a blank from a web page', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann\u00a0lee'], 'Ann Lee'],
    ['nothing is ticked', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann'], 'Ann Lee,Ann Ray'],
    ['one of them goes', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann', 'Ann Ray'], 'Ann Lee'],
    ['one of them is picked', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann', '(Select All Search Results)', 'Ann Ray'], 'Ann Ray'],
    ['all of them go', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann', '(Select All Search Results)'], 'Bob,Cy'],
    ['the search is over', 'Ann Lee,Ann Ray,Bob,Cy', ['?ann', 'Ann Ray', '?'], 'Ann Lee,Bob,Cy'],
    ['two searches', 'Ann Lee,Ann Ray,Bob,Cy', ['(Select All)', '?ray', 'Ann Ray', '?bob', 'Bob'], 'Ann Ray,Bob'],
    ['a filter loses one', 'Ann Lee,Ann Ray,Bob', ['?ann', 'Ann Ray'], 'Ann Lee'],
    ['a filter showed none of it', 'Ann Lee,Bob', ['?cy'], 'Cy'],
    ['a filter is given up', 'Ann Lee,Bob', ['(Select All)', '?cy'], 'Cy'],
    ['a filter gets one more', 'Ann Lee,Bob', ['?cy', 'Cy'], 'Ann Lee,Bob,Cy'],
  ]
  for (const [name, ticked, clicks, chosen] of cases) {
    const found = await page.evaluate(
      ({ items, ticked, clicks }) => {
        const { search, list, chosen } = kit.tickList(items, new Set(ticked), '')
        document.body.append(list)
        for (const click of clicks) {
          if (click.startsWith('?')) {
            search.value = click.slice(1)
            search.dispatchEvent(new Event('input'))
          } else {
            const label = [...list.querySelectorAll('label')].find(({ textContent }) => textContent === click)
            label!.querySelector('input')!.click()
          }
        }
        return items.filter(item => chosen().has(item)).join()
      },
      { items: ITEMS, ticked: ticked.split(','), clicks },
    )
    assert.equal(found, chosen, name)
  }
})
