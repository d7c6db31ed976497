// @vitest-environment happy-dom
import { effectScope, nextTick, ref } from 'vue'
import { expect, test } from 'vitest'
import { usePageTitle } from './page-title'

test('the window has the title of what was opened last and, once that closes, the current title of what lies below', async () => {
  document.title = 'Strivon｜跑途分析平台'
  const view = ref('训练')
  const app = effectScope()
  const activity = effectScope()
  app.run(() => usePageTitle(() => view.value))
  activity.run(() => usePageTitle(() => '有氧跑'))
  await nextTick()
  expect(document.title).toBe('有氧跑 · Strivon')
  // While covered, the lower title's effect doesn't read `view`. Removing the upper title from the
  // list is what runs it again, and it then picks up 主页.
  view.value = '主页'
  activity.stop()
  await nextTick()
  expect(document.title).toBe('主页 · Strivon')
  // Closing the last title restores the one saved by the first call.
  app.stop()
  await nextTick()
  expect(document.title).toBe('Strivon｜跑途分析平台')
})
