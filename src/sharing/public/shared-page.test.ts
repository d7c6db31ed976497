/*
 * Mounts the page of a shared link against a test service that has been told how to answer, and
 * checks which of two messages appears: the link is gone, or loading failed.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import SharedPage from './SharedPage.vue'

/**
 * A successful answer that names a kind but carries nothing to show; the page has to treat it like
 * a closed link.
 */
const withoutContent = (kind: string) => ({ status: 200, body: { code: 200, data: { kind, title: '夜跑' } } })

test.each([
  [{ msg: 'share-not-found' }, '链接无效或已关闭'],
  [{ status: 404 }, '链接无效或已关闭'],
  [{ status: 410 }, '链接无效或已关闭'],
  [withoutContent('ACTIVITY'), '链接无效或已关闭'],
  [withoutContent('CONVERSATION'), '链接无效或已关闭'],
  // Too many requests, for example because a whole group opens the link at once
  [{ status: 429 }, '加载失败'],
  [{ status: 500 }, '加载失败'],
])('if the service answers %j, the page of a shared link says “%s”', async (answer, text) => {
  // The answer is arranged before the page is mounted, so that its first request already meets it.
  const runner = clientFor(await startService(), 'runner')
  await runner('POST', '/sample/refuse', { path: '/share-links/*', ...answer })
  const props = { token: JSON.stringify(answer) }
  const page = mount(SharedPage, { props })
  await expect.poll(() => page.text()).toContain(text)
})
