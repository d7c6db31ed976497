/*
 * Walks once through the share dialog of the coach's last answer and compares each kind of output
 * with the parts that are chosen. The choice carries over from step to step: the part that is
 * dropped at the start must be missing from the preview and later from the copied text. The end
 * empties the choice, then closes and reopens the dialog.
 */
import { readFile } from 'node:fs/promises'
import { expect } from '@playwright/test'
import { accessibilityFaultsOn, openAppAs, test } from './support/journey.ts'

test('chosen parts of an answer can be saved as a picture or a PDF, and copied as text', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await openAppAs(page, 'runner', '/#/ai')
  await page.getByRole('button', { name: '分享这段' }).last().tap()
  const dialog = page.getByRole('dialog', { name: '分享这段' })
  const button = (name: string) => dialog.getByRole('button', { name })
  const parts = dialog.getByRole('region', { name: '选内容' }).getByRole('listitem').getByRole('button')
  const preview = dialog.getByRole('region', { name: '预览' })

  // Both texts are read before the first tap: `left` is about to be dropped, and `kept` stays
  // chosen.
  const left = (await parts.first().textContent())!.trim()
  const kept = (await parts.nth(1).textContent())!.trim()
  await expect(preview).toContainText(left)
  await parts.first().tap()
  await expect(preview).not.toContainText(left)
  await dialog.getByRole('checkbox', { name: '带上我的问题' }).check()
  await expect(preview).toContainText('我问')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const picture = page.waitForEvent('download')
  await button('保存图片').tap()
  expect((await picture).suggestedFilename()).toMatch(/^strivon-coach-\d{8}-\d{4}\.png$/)

  await dialog.getByText('PDF', { exact: true }).tap()
  await expect(preview).toContainText('第 1 / 1 页')
  const file = page.waitForEvent('download')
  await button('保存 PDF').tap()
  expect(String(await readFile(await (await file).path())).slice(0, 8)).toBe('%PDF-1.4')

  await button('复制文字').tap()
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  // Polling for `kept` comes first because copying takes a moment. Before that, the clipboard
  // would lack `left` for the wrong reason, and the next check would prove nothing.
  await expect.poll(copied).toContain(kept)
  expect(await copied()).not.toContain(left)

  await button('全选').tap()
  await button('全部取消').tap()
  await expect(preview).toContainText('请先选择内容')
  await expect(button('保存 PDF')).toBeDisabled()

  // The next time everything is selected again, and the format is still PDF.
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  await page.getByRole('button', { name: '分享这段' }).last().tap()
  await expect(button('保存 PDF')).toBeEnabled()
})
