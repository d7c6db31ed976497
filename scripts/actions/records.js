/** Ten years of records, and choosing many files */

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const action = (name, from, go, goal, ready) => ({
  name: `Ten years of records: ${name}`,
  as: 'veteran',
  from,
  go,
  goal,
  ready,
})

const fiveYearsAgo = (page) =>
  page.locator('input[aria-label="跳到某一天"]').evaluate((input) => {
    // Setting the value from a script fires no event, so the change is dispatched by hand. Five
    // times 365 days is 1825, a day or two short of five calendar years.
    input.value = new Date(Date.now() - 5 * 365 * 86_400_000).toISOString().slice(0, 10)
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })

async function openFilters(page) {
  await page.locator('[aria-label="筛选"]').click()
  // Hovering comes last, so that this entry is the active one when `hardSessions` presses Enter.
  await page.locator('[role=menuitemcheckbox]', { hasText: '强度课' }).hover()
}
const hardSessions = (page) => page.keyboard.press('Enter')

// ---- Choosing files ----

/** The beginning of a watch's FIT file: its first record says that it is an activity. */
const FIT_HEAD = [14, 32, 0, 0, 0, 0, 0, 0, 46, 70, 73, 84, 0, 0, 64, 0, 0, 0, 0, 1, 0, 1, 0, 0, 4]

let files
/**
 * Writes the files at the first call and returns the same paths in later rounds.
 */
function runFiles() {
  if (files) return files
  const folder = mkdtempSync(join(tmpdir(), 'runs-'))
  // The handler must be synchronous, because Node runs nothing asynchronous after `exit`. The
  // bench's own `process.exit` triggers it, too.
  process.on('exit', () => rmSync(folder, { recursive: true }))
  // Every file has the same 10,025 bytes, the 25 of the head and then zeros, so the 600 files come
  // to about 6 MB.
  const content = Buffer.concat([Buffer.from(FIT_HEAD), Buffer.alloc(10_000)])
  files = Array.from({ length: 600 }, (_, place) => join(folder, `${place}.fit`))
  for (const file of files) writeFileSync(file, content)
  return files
}

async function openImport(page) {
  await page.locator('[aria-label="录入"]').click()
  await page.locator('[role=menuitem]', { hasText: '运动录入' }).click()
  // Being attached is enough, because files can be set on an input that isn't visible.
  await page.locator('input[aria-label="选择文件"]').waitFor({ state: 'attached' })
}
const pickRuns = (page) => page.locator('input[aria-label="选择文件"]').setInputFiles(runFiles())

const open = (page) => page.evaluate(() => (location.hash = '#/records'))
export const actions = [
  action('opening', '#/home', open, { wait: 200, total: 100 }),
  action('jumping five years back', '#/records', fiveYearsAgo, { total: 100 }),
  action('filtering', '#/records', hardSessions, { wait: 200, total: 200 }, openFilters),
  action('picking 600 files', '#/records', pickRuns, { longest: 50 }, openImport),
]
