/*
 * Tests three corrections of recorded runs: cutting off an end, setting lap distances and
 * repairing the heart rate. Most tests first look for a sample run that really has the fault,
 * using `wrongRun`, then correct it in the page and compare the figures before and after. An undo
 * has to bring the old figures back, so these are noted or known before the change. Some steps go
 * past the page, straight to the service, to refuse a request, to change the run behind the
 * editor's back or to repair it automatically.
 */
import type { Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  test,
  trainingOf,
} from './support/journey.ts'

const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
const recordOf = (page: Page, id: number) => page.locator(`[data-record="activity-${id}"]`)

/** The runner's latest run with this name for which `isWrong` finds something */
async function wrongRun(page: Page, name: string, isWrong: (id: number) => Promise<unknown>) {
  // The app is opened first, since the requests below need the runner's session.
  await openAppAs(page, 'runner', '/#/records')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(30), dayAgo(1))
  // Reversing puts the latest run first, as long as `trainingOf` lists the oldest first. `isWrong`
  // may send a request, so it runs after the name has matched, and one run at a time. If nothing
  // fits, the error names the missing sample instead of letting a test fail later on `undefined`.
  for (const { trainResult } of trainResults.reverse())
    if (trainResult.name === name && (await isWrong(trainResult.id))) return trainResult
  throw new Error(`No ${name} is wrong`)
}
/**
 * For reading under `/api`, where the answers wrap their content in `data`.
 */
const dataOf = async (page: Page, path: string) => (await (await page.request.get(`/api${path}`)).json()).data

const trackSession = (page: Page) =>
  wrongRun(
    page,
    '8 × 400 米',
    async (id) => (await dataOf(page, `/statistic/train/${id}/lap-correction`)).prominent,
  )

test('a drive home is cut off a run, and an undo brings it back', async ({ page }) => {
  // Here the name is enough, so the latest long run is taken without asking the service.
  const run = await wrongRun(page, '长距离', async () => true)
  const record = recordOf(page, run.id)
  await page.getByLabel('跳到某一天').fill(run.date.slice(0, 10))
  await expect(record).toContainText('29.66')
  await record.getByRole('button', { name: `${run.name}，` }).click()
  await page.getByRole('button', { name: '更多操作' }).last().click()
  await page.getByRole('menuitem', { name: '裁剪首尾…' }).click()

  // The drive is chosen already; the start is set by hand.
  const dialog = page.getByRole('dialog', { name: '裁剪首尾' })
  const save = dialog.getByRole('button', { name: '裁剪', exact: true })
  await expect(dialog.getByText(/^27\.\d\d/)).toBeVisible()
  await dialog.getByRole('slider', { name: '开头位置' }).press('ArrowRight')
  await dialog.getByRole('button', { name: '开头去掉多 5 秒' }).click()
  // One press of the arrow key moves the start by a second and the button by five: 0:01 + 5 s =
  // 0:06.
  await expect(dialog.getByText('0:06', { exact: true })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // `times: 1` refuses the first attempt alone, so the same button works on the second. The dialog
  // has to stay open with its choice after the error.
  await page.request.post('/api/sample/refuse', {
    data: { path: '*/trim', msg: 'trim-range-invalid', times: 1 },
  })
  await save.click()
  await expect(notice(page, '裁剪范围无效，请重选')).toBeVisible()
  // A runner who doesn't wait for the answer still gets the trimmed run.
  const trim = await holdBack(page, '**/trim')
  await save.click()
  // The request must be on its way before the runner leaves. Otherwise, going back might come
  // before the save, and there would be no trim to wait for.
  await trim.begun
  await page.goBack()
  await expect(dialog).toBeHidden()
  await page.getByRole('button', { name: '返回上一页' }).click()
  // While the answer is held back, the record still shows the full 29.66. The change to 27 after
  // `goOn` thus comes from the late answer and not from a new visit to the records.
  await expect(record).toContainText('29.66')
  trim.goOn()
  await expect(record).toContainText('27.')
  await notice(page, '已裁剪').getByRole('button', { name: '撤销' }).click()
  await expect(notice(page, '已撤销裁剪')).toBeVisible()
  await expect(record).toContainText('29.66')
})

test('corrected laps give a track session another pace in the records, until the correction is undone', async ({
  page,
}) => {
  const run = await trackSession(page)
  const record = recordOf(page, run.id)
  await page.getByLabel('跳到某一天').fill(run.date.slice(0, 10))
  // Takes the first pace in the record's text, such as 5'03, and throws if there is none.
  const paceOf = async () => /\d'\d\d/.exec(await record.innerText())![0]
  const before = await paceOf()
  await record.getByRole('button', { name: `${run.name}，` }).click()
  await page.getByRole('tab', { name: '间歇训练' }).click()
  await page.getByRole('button', { name: '一键校正 · 8 × 400 米' }).click()
  const editor = page.getByRole('region', { name: '距离校正' })
  await expect(editor.getByText('改 8 段，都改成 400 米')).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await editor.getByRole('button', { name: '确认修改 8 段' }).click()

  await expect(page.getByText('已校正 8 圈 · 曲线已同步')).toBeVisible()
  await page.getByRole('button', { name: '返回上一页' }).click()
  // This compares strings, which works because each has one digit, an apostrophe and two digits:
  // 4'58 sorts before 5'03. A smaller value is a faster pace. Polling gives the list time to catch
  // up with the correction.
  await expect.poll(async () => (await paceOf()) < before).toBe(true)
  await notice(page, '已保存 8 组').getByRole('button', { name: '撤销' }).click()
  await expect(notice(page, '已撤销，恢复原记录')).toBeVisible()
  await expect.poll(paceOf).toBe(before)
})

test('chosen laps stay chosen when the run is trimmed elsewhere', async ({ page }) => {
  const run = await trackSession(page)
  await page.goto(`/#/records/activity/${run.id}`)
  await page.getByRole('tab', { name: '间歇训练' }).click()
  await page.getByRole('button', { name: '一键校正' }).click()
  const editor = page.getByRole('region', { name: '距离校正' })
  await expect(editor.getByText('改 8 段，都改成 400 米')).toBeVisible()
  await editor.getByRole('button', { name: '逐段手动选' }).click()
  // The space in the pattern matters: it matches lap 16 and no longer number that begins with 16.
  // Restoring this one lap leaves 8 - 1 = 7 to be changed.
  await editor.getByRole('checkbox', { name: /^16 / }).check()
  await editor.getByRole('button', { name: '恢复原样' }).click()
  const save = editor.getByRole('button', { name: '确认修改 7 段' })
  await expect(save).toBeEnabled()
  // Both ways out, the browser's and the app's, must ask before they drop the choice. Each round
  // returns to the editor, so the second starts from the same state as the first.
  for (const leave of [() => page.goBack(), () => page.getByRole('button', { name: '返回上一页' }).click()]) {
    await leave()
    await page.getByRole('button', { name: '继续编辑' }).click()
  }
  await expect(page.getByRole('button', { name: /^修改第 \d+ 段角色/ })).toHaveCount(0)

  const { token } = await dataOf(page, '/auth/csrf')
  // Keeps the first 2400 seconds, which is 40 minutes. The editor still holds the laps from before
  // this cut, so its next save must be refused.
  const cut = { keepFromSeconds: 0, keepToSeconds: 2400 }
  const headers = { 'X-CSRF-TOKEN': token }
  expect(await page.request.post(`/api/statistic/train/${run.id}/trim`, { data: cut, headers })).toBeOK()
  await save.click()
  await expect(editor.getByText('分段已更新，请刷新重选')).toBeVisible()
  await editor.getByRole('button', { name: '刷新' }).click()
  await expect(editor.getByText('分段已更新，请刷新重选')).toBeHidden()
  // The button's name contains the 7, so finding it again proves that the choice outlived the
  // refresh.
  await save.click()
  await expect(page.getByText('已校正 7 圈 · 曲线已同步')).toBeVisible()
})

test('a heart rate that followed the steps is corrected, by hand or automatically', async ({ page }) => {
  const run = await wrongRun(page, '有氧跑', async (id) => {
    const { suspected } = await dataOf(page, `/statistic/train/${id}/heart-rate-correction`)
    // A count of 0 is falsy, so a run without suspected stretches is passed over.
    return suspected.length
  })
  await page.goto(`/#/records/activity/${run.id}`)
  await page.getByRole('tab', { name: '分段' }).click()
  const heart = page.getByRole('region', { name: '心率修正' })
  // A text such as `168 → 142` gives `before` and `after`, both still strings. `after` is later
  // looked for in the overview as it is.
  const [before, after] = (await heart.getByText(/^\d+ → \d+$/).innerText()).split(' → ')
  expect(Number(after)).toBeLessThan(Number(before))
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await heart.getByRole('button', { name: '修正心率' }).click()
  await expect(heart.getByText('已经修正过')).toBeVisible()
  await page.getByRole('tab', { name: '概述' }).click()
  await expect(page.getByText('平均心率').locator('..')).toContainText(after!)

  // If the heart rate was corrected automatically, the toast after an undo can switch that off.
  await page.getByRole('tab', { name: '分段' }).click()
  await heart.getByRole('button', { name: '撤销' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '撤销' }).click()
  // The button's return shows that the undo is finished. The automatic repair must come after
  // that, or it would meet a run that is still corrected.
  await expect(heart.getByRole('button', { name: '修正心率' })).toBeVisible()
  await page.request.post('/api/sample/repair-heart-rate', { data: { trainResultId: run.id } })
  await page.reload()
  await page.getByRole('tab', { name: '分段' }).click()
  await expect(heart.getByText('导入时自动修正')).toBeVisible()
  await heart.getByRole('button', { name: '撤销' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '撤销' }).click()
  await notice(page, '已撤销，恢复原心率').getByRole('button', { name: '以后不再自动' }).click()
  await expect(notice(page, '已关闭自动心率修正')).toBeVisible()
})
