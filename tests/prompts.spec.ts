/*
 * Checks when the app puts its own questions to a runner, and that an answer given once also
 * counts on a second device. Each test signs in through the sample service and prepares the
 * account by API calls before it opens the page, so the conditions for a prompt are already met by
 * then. The dialogs are found by their titles, and lookAround supplies the change of view after
 * which a prompt may come. That a prompt stays away is tested by waiting CALM_MS first, since a
 * dialog that is hidden right after loading proves nothing.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { accessibilityFaultsOn, dayAgo, expect, pageElsewhere, test, trainingOf } from './support/journey.ts'

test.use({ meetsPrompts: true })

/** After so long without any input, a prompt that is due has appeared. */
const CALM_MS = 4500

const feelingCheck = (page: Page) => page.getByRole('dialog', { name: '练完感觉如何？' })
const settingsCheck = (page: Page) => page.getByRole('dialog', { name: '确认设置' })

/** Signs in, with the prompts about unlinked runs and urgent notices switched off. */
async function signIn(page: Page, { isAsked = false } = {}) {
  // An init script runs before the page's own scripts on every load, so the switches are set again
  // after a reload too. The id has to be passed as an argument, because the function runs in the
  // browser and can't see the variables of this file.
  await page.addInitScript((id) => {
    localStorage.setItem(`klvr.startup.claim-days.${id}`, '0')
    localStorage.setItem(`klvr.notification-digest.disabled.${id}`, '1')
  }, sampleId.runner)
  // page.request shares its cookies with the page, so this call also signs in whatever the page
  // opens next.
  await page.request.post('/api/sample/sign-in', { data: { person: 'runner', isAsked } })
}
const forgetConfirmation = (page: Page) =>
  change(page, '/user/display-preferences', { settingsConfirmedAt: null })
async function change(page: Page, path: string, data: object) {
  // The token is read anew for each change and belongs to the session in the shared cookies, so
  // signIn has to come first.
  const csrf = await (await page.request.get('/api/auth/csrf')).json()
  const headers = { 'X-CSRF-TOKEN': csrf.data.token }
  expect(await page.request.patch(`/api${path}`, { data, headers })).toBeOK()
}
/** Opens another view and returns, so that prompts may appear. */
async function lookAround(page: Page) {
  // The order matters: the second click brings the runner back to the view where the tests expect
  // the prompt.
  for (const tab of ['训练', '主页'])
    await page.getByRole('navigation').getByRole('button', { name: tab }).first().click()
}
const dataOf = async (page: Page, path: string) => (await (await page.request.get(`/api${path}`)).json()).data

test('only one prompt appears in each visit, and none over what the runner has opened', async ({ page }) => {
  await signIn(page, { isAsked: true })
  await forgetConfirmation(page)
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(14), dayAgo(0))
  // The latest run is found by its date, not by its position in the list. The clock then goes to
  // five hours after it: a run dated 07:00 sets it to 12:00.
  const latest = Math.max(...trainResults.map(({ trainResult }) => Date.parse(trainResult.date)))
  await page.request.post('/api/sample/clock', { data: { to: new Date(latest + 5 * 3_600_000) } })

  await page.goto('/')
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '设备管理' }).click()
  const devices = page.getByRole('dialog', { name: '设备管理' })
  await expect(devices).toBeVisible()
  // The question is already due here, so its absence is owed to the open dialog.
  await page.waitForTimeout(CALM_MS)
  await expect(feelingCheck(page)).toBeHidden()
  await page.goBack()
  await expect(devices).toBeHidden()

  await expect(feelingCheck(page)).toBeVisible()
  await expect(settingsCheck(page)).toBeHidden()
  await feelingCheck(page).getByRole('button', { name: '较吃力' }).click()
  await expect(feelingCheck(page)).toBeHidden()
  // The confirmation is missing as well, but this visit has had its one prompt.
  await page.waitForTimeout(CALM_MS)
  await expect(settingsCheck(page)).toBeHidden()

  // Loading the page again starts a new visit, in which the second prompt may have its turn.
  await page.reload()
  await lookAround(page)
  await expect(settingsCheck(page)).toBeVisible()
  await page.goBack()
  await expect(settingsCheck(page)).toBeHidden()
  await expect(page.getByRole('tab', { name: '今日开练' })).toBeVisible()
})

test('settings are confirmed once for all devices, and what was hidden stays hidden', async ({
  page,
  browser,
}) => {
  await signIn(page)
  await forgetConfirmation(page)
  await change(page, '/ai/athlete-profile', { shareStaminaWithTeam: false })
  await page.goto('/')
  await lookAround(page)
  const choice = (name: string) => settingsCheck(page).getByRole('switch', { name })
  await expect(choice('体力')).not.toBeChecked()
  await expect(choice('最快成绩')).toBeChecked()
  await expect(choice('公开给「周三夜跑」')).not.toBeChecked()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // Changed on another device while the question is open
  await change(page, '/ai/athlete-profile', { shareFitnessWithTeam: false })
  await settingsCheck(page).getByText('「周三夜跑」可见训练动态').click()
  await choice('最快成绩').click()
  // These are sent even if unchanged, because the service may not have them yet.
  const written = ['training-reminder-preferences', 'heart-rate-auto-correction'].map((path) =>
    page.waitForRequest((request) => request.method() === 'PUT' && request.url().endsWith(path)),
  )
  // Both waits were started before this click. Started later, they could miss a request that is
  // sent at once.
  await page.getByRole('button', { name: '确认，开始用' }).click()
  await Promise.all(written)
  await expect(settingsCheck(page)).toBeHidden()

  // Each value was turned off in another way: stamina before the dialog opened, fitness by the
  // other device while it was open, best efforts by its switch. Saving must not write back the
  // fitness value that the dialog had read earlier.
  const shares = { shareFitnessWithTeam: false, shareStaminaWithTeam: false, shareBestEffortsWithTeam: false }
  expect(await dataOf(page, '/ai/athlete-profile')).toMatchObject(shares)
  const { teams } = await dataOf(page, '/user/team-sharing')
  expect(teams.map(({ level }: { level: string }) => level)).toEqual(['FULL', 'NONE'])

  // The confirmation itself is stored after the dialog has closed.
  const confirmation = async () => (await dataOf(page, '/user/display-preferences')).preferences
  // forgetConfirmation left null here, so any string shows that a new confirmation has arrived.
  await expect.poll(confirmation).toMatchObject({ settingsConfirmedAt: expect.any(String) })
  const elsewhere = await pageElsewhere(browser, page, { meetsPrompts: true })
  // An init script belongs to one page, so the second page needs its own.
  await signIn(elsewhere)
  await elsewhere.goto('/')
  await lookAround(elsewhere)
  await expect(elsewhere.getByRole('tab', { name: '今日开练' })).toBeVisible()
  await elsewhere.waitForTimeout(CALM_MS)
  await expect(settingsCheck(elsewhere)).toBeHidden()
})
