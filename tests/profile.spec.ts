/*
 * Opens the training profile and checks that entered results, races and body data lead to the
 * right paces and are stored. On a phone the times are set with wheels and buttons, on a desktop
 * they are typed into fields, and the two ways are tested separately. Each test closes the dialog
 * by saving and opens it again, so the last checks read what was saved, not what was typed.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

/**
 * The returned locator is looked up at each use, so the one from the first call also serves after
 * the dialog has been closed and opened again.
 */
async function openProfile(page: Page) {
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '训练档案' }).click()
  return page.getByRole('dialog', { name: '训练档案' })
}

test('by tapping alone, a new runner enters a 10 km time, sees the paces that follow from it, and adds a race in five weeks', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  const profile = await openProfile(page)
  await profile.getByRole('button', { name: '填 1 项 1500 米及以上全力成绩即可推算' }).tap()

  const paces = profile.getByRole('list', { name: '训练配速' })
  await profile.getByRole('button', { name: '调慢' }).tap()
  await expect(paces).toContainText('4\'35"')
  const minutes = profile.getByRole('spinbutton', { name: '分' })
  // How many rows the wheel has been scrolled by. With rows 40 pixels high, a scroll position of
  // 1880 gives 47, which is also the number shown there as the rows count from 0.
  const rows = () =>
    minutes.evaluate((wheel) => wheel.scrollTop / wheel.querySelector('li')!.getBoundingClientRect().height)
  await minutes.getByText('47', { exact: true }).tap()
  await expect(paces).toContainText('4\'48"')
  // The wheel stops at the number that was pressed.
  await expect.poll(rows).toBeCloseTo(47, 1)
  await expect(profile.getByText('≈ 1:45:29')).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await profile.getByRole('button', { name: '继续' }).tap()
  await profile.getByRole('button', { name: '半程马拉松' }).tap()
  // Nine presses, for 14 down to 6, take the suggested 14 weeks to 5, which the profile later
  // shows as 35 days.
  for (let week = 14; week > 5; week--) await profile.getByRole('button', { name: '减一周' }).tap()
  await profile.getByRole('button', { name: '保存' }).tap()
  await expect(profile).toBeHidden()

  await openProfile(page)
  await expect(profile.getByRole('button', { name: /^阈值强度/ })).toContainText('– 4\'48"')
  await expect(profile.getByRole('button', { name: /半程马拉松.*还有 35 天（约 5 周）/ })).toBeVisible()
})

test('a recent run changes the threshold once the runner accepts it, and a half-typed weight stays', async ({
  page,
}) => {
  await openAppAs(page, 'member')
  await page.getByRole('button', { name: '训练', exact: true }).tap()
  await page.getByRole('button', { name: '去确认' }).tap()
  const profile = page.getByRole('dialog', { name: '训练档案' })
  // The dialog was opened by 去确认, so it has to be scrolled to the suggestion already.
  await expect(profile.getByRole('button', { name: '设为10 公里成绩' })).toBeInViewport()
  await profile.getByRole('button', { name: /^基础资料/ }).tap()
  const weight = profile.getByRole('textbox', { name: '体重 kg' })
  await weight.fill('7')

  const race = profile.getByRole('region', { name: '配速基准' })
  // allTextContents doesn't wait, but the button of this region was seen above, so the table is
  // there. Its two cells hold the present threshold and the one that accepting the run would give.
  const [before, after] = await race
    .getByRole('row', { name: /^阈值配速/ })
    .getByRole('cell')
    .allTextContents()
  await expect(race.getByRole('row', { name: /^10 公里/ })).toContainText('/公里')
  const threshold = profile.getByRole('button', { name: /^阈值强度/ })
  await expect(threshold).toContainText(`– ${before}`)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await race.getByRole('button', { name: '设为10 公里成绩' }).tap()
  await expect(threshold).toContainText(`– ${after}`)
  await expect(race).toBeHidden()
  // Accepting the suggestion changes the profile while the form is open, and that must not
  // overwrite a field the runner is still typing in.
  await expect(weight).toHaveValue('7')

  await weight.fill('73')
  await profile.getByRole('button', { name: '保存' }).tap()
  await expect(profile).toBeHidden()
  await openProfile(page)
  await expect(profile.getByRole('button', { name: /^基础资料/ })).toContainText('73 kg')
  await expect(threshold).toContainText(`– ${after}`)
})

test.describe('on a desktop', () => {
  test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false })

  test('an impossible time is refused until the runner corrects it, and everything else stays as it was typed', async ({
    page,
  }) => {
    await openAppAs(page, 'runner')
    const profile = await openProfile(page)
    await profile.getByRole('button', { name: /^心率/ }).click()
    await profile.getByRole('textbox', { name: '静息心率' }).fill('47')
    const minutes = profile.getByRole('group', { name: '5 公里成绩' }).getByRole('textbox', { name: '分' })
    // Even at 11:59, 5 km would take less than 2:24 per km, faster than anyone has run it.
    await minutes.fill('11')
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await profile.getByRole('button', { name: '保存' }).click()
    // Only the minutes were replaced, so the seconds are those of the stored result and the
    // pattern leaves them open.
    const refusal = profile.getByText(/^5 公里成绩不合理：现在是「11:\d\d」，请重新填$/)
    await expect(refusal).toBeInViewport()

    await minutes.fill('18')
    await expect(refusal).toBeHidden()
    await profile.getByRole('button', { name: '保存' }).click()
    await expect(profile).toBeHidden()
    await openProfile(page)
    // The heart rate was typed before the refusal and not touched since, so 47 shows that the
    // refused save cost nothing.
    await expect(profile.getByRole('button', { name: /^心率/ })).toContainText('静息 47')
    await expect(minutes).toHaveValue('18')

    // Escape doesn't ask about a change that was taken back.
    await minutes.fill('17')
    await minutes.fill('18')
    await page.keyboard.press('Escape')
    await expect(profile).toBeHidden()
  })
})
