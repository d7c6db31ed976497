/*
 * Browser tests of the shared interface parts on the `/kit` page: layers that lie on each other,
 * focus, the browser's history, colour themes and saved posters. The tests with layers open
 * several of them, close them from the top and check that focus and scroll position return to
 * where they began. The poster test compares the saved pictures themselves rather than the page.
 */
import { readFileSync } from 'node:fs'
import { accessibilityFaultsOn, expect, test } from './support/journey.ts'

test('dialogs and menus close one by one from the top, and a toast above them can still be pressed', async ({
  page,
}) => {
  await page.goto('/kit')
  const opener = page.getByRole('button', { name: '跑鞋' })
  await opener.scrollIntoViewIfNeeded()
  // Remembered before the first layer opens and compared after the last has closed.
  const scrolled = await page.evaluate(() => scrollY)
  await opener.click()

  const sheet = page.getByRole('dialog', { name: '跑鞋' })
  const remove = sheet.getByRole('button', { name: '删除' })
  await remove.click()
  const question = page.getByRole('alertdialog', { name: '删除「竞速一号」？' })
  await expect(question).toHaveAccessibleDescription(/训练记录会保留/)
  await question.getByRole('button', { name: '删除' }).click()
  // Confirming empties the name but leaves the sheet open; the toast's undo brings the name back
  // further down.
  await expect(sheet.getByLabel('名字')).toHaveValue('')

  // Three layers: the sheet, a second dialog and, above both, a toast with a button.
  await sheet.getByRole('button', { name: '换一双' }).click()
  const second = page.getByRole('dialog', { name: '换一双' })
  await expect(second).toBeFocused()
  const undo = page.getByRole('region', { name: '通知' }).getByRole('button', { name: '撤销' })
  // The shortcut moves the focus from the dialog into the toast, and pressing undo must return it
  // to the dialog.
  await page.keyboard.press('Alt+KeyT')
  await expect(undo).toBeFocused()
  await undo.click()
  await expect(second).toBeFocused()

  // A press beside an open menu only closes the menu.
  await second.getByRole('button', { name: '鞋柜' }).click()
  await expect(page.getByRole('menu')).toBeVisible()
  // The menu only notices presses beside it one task after it has appeared.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve)))
  // A point near the corner, beside the menu. The dialog must survive this press.
  await page.mouse.click(10, 10)
  await expect(page.getByRole('menu')).toBeHidden()
  await expect(second).toBeVisible()

  // Each Escape closes one layer and hands the focus to the button that had opened it.
  await page.keyboard.press('Escape')
  await expect(second).toBeHidden()
  await expect(sheet.getByRole('button', { name: '换一双' })).toBeFocused()
  await expect(sheet.getByLabel('名字')).toHaveValue('竞速一号')

  await page.keyboard.press('Escape')
  await expect(sheet).toBeHidden()
  await expect(opener).toBeFocused()
  expect(await page.evaluate(() => scrollY)).toBe(scrolled)
})

test('closing a question that was opened from a menu returns the focus to the menu’s button', async ({
  page,
}) => {
  await page.goto('/kit')
  const menu = page.getByRole('button', { name: '菜单' })
  await menu.focus()
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem', { name: '删除' }).press('Enter')
  await expect(page.getByRole('alertdialog')).toBeFocused()
  await page.keyboard.press('Escape')
  // The menu item that raised the question is gone with its menu, so the focus goes to the button
  // that opened the menu.
  await expect(menu).toBeFocused()
})

test('the browser’s Back closes one layer at a time, and the page stays where it was', async ({ page }) => {
  await page.goto('/kit#inputs')
  // Choosing this tab adds a step to the history. The last Back of the test returns from it, which
  // works out just when the three layers have used up one step each.
  await page.getByRole('tab', { name: '控件' }).tap()
  const opener = page.getByRole('button', { name: '跑鞋' })
  await opener.scrollIntoViewIfNeeded()
  const scrolled = await page.evaluate(() => scrollY)
  await opener.tap()
  await page.getByRole('button', { name: '换一双' }).tap()
  await page.getByRole('button', { name: '鞋柜' }).tap()
  // Listed from the top down, the order in which Back has to close them.
  const layers = [
    page.getByRole('menu'),
    page.getByRole('dialog', { name: '换一双' }),
    page.getByRole('dialog', { name: '跑鞋' }),
  ]
  for (const [index, layer] of layers.entries()) {
    await expect(layer).toBeVisible()
    await page.goBack()
    await expect(layer).toBeHidden()
    // The layer below must still be open, so one Back can't have closed two. After the last layer
    // there is no next one to check.
    if (layers[index + 1]) await expect(layers[index + 1]!).toBeVisible()
  }
  await expect(opener).toBeFocused()
  expect(await page.evaluate(() => scrollY)).toBe(scrolled)
  await page.goBack()
  await expect(page.getByRole('tab', { name: '滚轮与比赛' })).toHaveAttribute('aria-selected', 'true')
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`the kit has no accessibility problems in the ${colorScheme} theme`, async ({ page }) => {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.goto('/kit')
    // Waits for a piece of the content, so that the check doesn't run on a page that is still
    // empty.
    await page.getByText('暂无训练记录').waitFor()
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
}

test('a poster looks the same whether it is saved on a phone in the light theme or on a desktop in the dark theme', async ({
  page,
}) => {
  await page.goto('/kit#posters')
  const save = page.getByRole('button', { name: '保存海报' })
  /** The saved poster's size, and its colours at four points */
  async function look() {
    // Starts to listen before the click, or a quick download could be missed.
    const downloading = page.waitForEvent('download')
    await save.click()
    const picture = readFileSync(await (await downloading).path()).toString('base64')
    // The picture is decoded in the browser, and its bytes travel there as base64 because
    // arguments of `evaluate` must be serialisable.
    return page.evaluate(async (data) => {
      const image = new Image()
      image.src = `data:image/png;base64,${data}`
      await image.decode()
      const canvas = new OffscreenCanvas(image.width, image.height)
      const pen = canvas.getContext('2d')!
      pen.drawImage(image, 0, 0)
      const places = [
        [4, 1210],
        [20, 1780],
        [100, 110],
        [806, 1290],
      ] as const
      return {
        size: [image.width, image.height],
        colors: places.map(([x, y]) => [...pen.getImageData(x, y, 1, 1).data].slice(0, 3)),
      }
    }, picture)
  }
  await page.emulateMedia({ colorScheme: 'light' })
  const first = await look()
  expect(first.size).toEqual([1200, 1800])
  // Four different colours show that the poster isn't blank. A set compares arrays by identity, so
  // each colour becomes a string such as '1,2,3' first.
  expect(new Set(first.colors.map(String)).size).toBe(4)
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.setViewportSize({ width: 1280, height: 800 })
  // Theme and viewport have both changed, yet size and colours must be equal to the first
  // picture's.
  expect(await look()).toEqual(first)
})
