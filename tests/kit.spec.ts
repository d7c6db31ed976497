import { AxeBuilder } from '@axe-core/playwright'
import { expect, test } from './support/journey.ts'

test('layers close from the top, and a notice over them stays pressable', async ({ page }) => {
  await page.goto('/kit')
  const opener = page.getByRole('button', { name: '跑鞋' })
  await opener.scrollIntoViewIfNeeded()
  const scrolled = await page.evaluate(() => scrollY)
  await opener.click()

  const sheet = page.getByRole('dialog', { name: '跑鞋' })
  const remove = sheet.getByRole('button', { name: '删除' })
  await remove.click()
  const question = page.getByRole('alertdialog', { name: '删除「竞速一号」？' })
  await question.getByRole('button', { name: '删除' }).click()
  await expect(sheet.getByLabel('名字')).toHaveValue('')

  // Three layers: sheet, a second dialog, and the notice's action over both.
  await sheet.getByRole('button', { name: '换一双' }).click()
  const second = page.getByRole('dialog', { name: '换一双' })
  await expect(second).toBeFocused()
  await page.getByRole('button', { name: '撤销' }).last().click()
  await expect(second).toBeVisible()

  await page.keyboard.press('Escape')
  await expect(second).toBeHidden()
  await expect(sheet.getByRole('button', { name: '换一双' })).toBeFocused()
  await expect(sheet.getByLabel('名字')).toHaveValue('竞速一号')

  await page.keyboard.press('Escape')
  await expect(sheet).toBeHidden()
  await expect(opener).toBeFocused()
  expect(await page.evaluate(() => scrollY)).toBe(scrolled)
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`the kit can be used by everyone, ${colorScheme}`, async ({ page }) => {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.goto('/kit')
    await page.getByText('暂无训练记录').waitFor()
    const { violations } = await new AxeBuilder({ page }).analyze()
    expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([])
  })
}
