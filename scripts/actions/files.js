/** Exporting files */

const press = (page, selector, hasText) => page.locator(selector, { hasText }).first().click()

async function openCalendarExport(page) {
  await press(page, '[aria-label="更多操作"]')
  await press(page, '[role=menuitem]', '分享 / 导出日历')
  await press(page, '[role=dialog] button', '月度总览')
  await press(page, '[role=dialog] button', '今年')
  await page.waitForLoadState('networkidle')
  // Waits until the button is enabled, so that `savePicture` can press it at once and measures the
  // saving alone.
  await page.locator('[role=dialog] button:enabled', { hasText: '保存图片' }).waitFor()
}
async function savePicture(page) {
  // Listens before the click, because a download that started earlier than the listener would be
  // missed. The promise is awaited only after the button has been pressed.
  const saved = page.waitForEvent('download')
  await press(page, '[role=dialog] button', '保存图片')
  await saved
}

export const actions = [
  {
    name: 'A year of the calendar as a picture',
    as: 'runner',
    from: '#/calendar',
    ready: openCalendarExport,
    go: savePicture,
    goal: { longest: 50 },
  },
]
