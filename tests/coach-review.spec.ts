/*
 * Follows one question to the coach from the composer to the operator's tools: the question is
 * asked, the turn is downloaded as a zip whose parts are compared with the question and with each
 * other, and the same turn is then looked up in the review screen. The trace ID `trial-7` in the
 * address ties these steps together, as it returns in the archive's name, its folder, the scenario
 * and the search. The second test takes a captain, who must be kept out both in the menu and at
 * the endpoint.
 */
import { readFile } from 'node:fs/promises'
import { expect } from '@playwright/test'
import { strFromU8, unzipSync } from 'fflate'
import { accessibilityFaultsOn, callAs, openAppAs, test } from './support/journey.ts'

test('an operator of the coach can export a turn, and see how the answer came about', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('klvr.ai.harness.exportVisible', 'true'))
  await openAppAs(page, 'reviewer', '/?klvrAiTraceId=trial-7#/ai')
  const composer = page.getByRole('textbox', { name: '问Orv教练' })
  await composer.fill('轻松跑多慢才对')
  await composer.press('Enter')
  // The export comes after the copy button has appeared, which marks a finished answer, so the
  // archive holds the whole turn.
  await expect(page.getByRole('button', { name: '复制回复' })).toBeVisible()

  await page.getByRole('button', { name: '会话操作' }).tap()
  const saved = page.waitForEvent('download')
  await page.getByRole('menuitem', { name: '导出 AI 证据包' }).tap()
  const archive = await saved
  expect(archive.suggestedFilename()).toMatch(/^ai-evidence-chat-\d+-.*-trial-7\.zip$/)
  const files = unzipSync(await readFile(await archive.path()))
  const read = (name: string) => strFromU8(files[`trial-7/${name}`]!)
  const final = JSON.parse(read('final-response.json'))
  expect(final.assistantSseText).toContain(final.lastAssistantText.split('\n')[0])
  expect(JSON.parse(read('scenario.json'))).toMatchObject({ traceId: 'trial-7', promptCount: 1 })
  expect(JSON.parse(read('backend/trial-7.json')).events[0]).toMatchObject({ content: '轻松跑多慢才对' })
  expect(read('frontend-events.jsonl')).toContain('"eventType":"sse.event"')
  expect(files['trial-7/screenshots/06-final-feedback-001.png']!.length).toBeGreaterThan(1000)

  await page.getByRole('button', { name: 'menu' }).tap()
  await page.getByRole('menuitem', { name: 'AI Trace Review' }).tap()
  await page.getByRole('searchbox', { name: '搜索 Trace ID' }).fill('trial-7')
  await page.getByRole('button', { name: '筛选' }).tap()
  await expect(page.getByText('第 1 轮')).toBeVisible()
  await expect(page.getByText('1 · 用户请求')).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
})

test('a team’s captain can’t see how the coach comes to his answers', async ({ page }) => {
  await openAppAs(page, 'captain')
  await page.getByRole('button', { name: 'menu' }).tap()
  // An item that the captain does have proves that the menu is open. Without it, the count of 0
  // below would also hold for a menu that hasn't opened yet.
  await expect(page.getByRole('menuitem', { name: '安全设置' })).toBeVisible()
  await expect(page.getByRole('menuitem', { name: 'AI Trace Review' })).toHaveCount(0)
  expect(await callAs(page, 'captain', 'GET', '/internal/ai-traces')).toMatchObject({ code: 403 })
})
