/*
 * Mounts the whole activity page against a sample service and checks what a runner sees and can do
 * there. Most tests go through `open`, which finds an activity by name, signs the page in, mounts
 * it and waits until its reads have settled. Tests then act on the page or change data through
 * `call`, behind the page's back, and poll until the page has caught up. Dialogs are looked up in
 * `document`, the rest mostly through the mounted page.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData } from '@/lib/api/records'
import type { TrainProof } from '@/lib/api/schedule'
import { setDisplayPreference } from '@/lib/account/preferences'
import { useConfirmDialog } from '@/lib/confirm'
import { queryClient } from '@/lib/requests/read'
import { invalidateTraining } from '@/training/reading'
import ActivityDetailsView from '../ActivityDetailsView.vue'

const NOON = '2026-12-23T12:00:00+08:00'
beforeEach(() => {
  // Without `vi.useFakeTimers` this mocks only the date, so the timers that `expect.poll` waits on
  // keep running.
  vi.setSystemTime(NOON)
  // Makes `NearScreen` draw everything at once
  vi.stubGlobal('IntersectionObserver', undefined)
})
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

/** Opens the runner's last activity with this name. The service refuses requests to the path `refused`. */
async function open(name: string, refused?: string) {
  const call = clientFor(await startService(), 'runner')
  const { data } = await call<ScheduleData>('GET', '/schedule/query?dateFrom=2026-01-01&dateTo=2026-12-23')
  // The last match in the service's answer is taken; a name without any match throws here, before
  // anything is mounted.
  const activityId = data.trainResults.filter(({ trainResult }) => trainResult.name === name).at(-1)!
    .trainResult.id
  // Comes after the query above, which may need the same path to find the id, and before the
  // mount, so that the page's first read is already refused.
  if (refused) await call('POST', '/sample/refuse', { path: refused, msg: 'busy' })
  await signPageInAs('runner')
  const page = mount(ActivityDetailsView, { props: { id: activityId }, attachTo: document.body })
  // The label of the photo block is part of the layout for runs and for other sports, so it shows
  // that the page is drawn. Waiting for it first matters: before the page starts to read, the
  // number of running fetches could be 0 as well.
  await expect.poll(() => page.text()).toContain('证明照片')
  await expect.poll(() => queryClient.isFetching() === 0).toBeTruthy()
  await flushPromises()
  return { page, activityId, call }
}

test.each([
  {
    name: '6 × 1000 米',
    shown: [
      '距离',
      "计划 6 × 1000 米 · 3'",
      '最快一组',
      '组均配速',
      '每组',
      '训练强度',
      '阈值配速',
      '更快',
      '等强配速',
      '训练状态',
      '连续打卡',
    ],
    hidden: ['平均配速', '每公里配速', '原计划目标'],
    map: true,
  },
  {
    name: '骑行',
    shown: ['距离', '平均速度', '公里/时', '累计上升', '训练负荷'],
    hidden: ['平均配速', '每公里配速', '等强配速', '最快公里', '训练计划', '训练状态'],
    map: true,
  },
  {
    name: '下肢力量',
    shown: ['时长', '平均心率', '原计划目标', '这是原计划的组数，不是这次完成的', '卡路里'],
    hidden: ['距离', '运动时间', '配速', '训练完成', '累计上升'],
    map: false,
  },
])(
  'the page of $name shows what suits this kind of activity, and nothing that only suits others',
  async ({ name, shown, hidden, map }) => {
    const { page } = await open(name)
    const text = page.text()
    // Comparing the filtered list with an empty one makes a failure name the words that are
    // missing.
    expect(shown.filter((word) => !text.includes(word))).toEqual([])
    expect(hidden.filter((word) => text.includes(word))).toEqual([])
    expect(page.find('figure[aria-label=轨迹地图]').exists()).toBe(map)
  },
)

test('a chosen rep stays chosen when the activity is read again', async () => {
  const { page, activityId } = await open('6 × 1000 米')
  // Looked up anew on each call, since reading the activity again may replace the element.
  const third = () => page.find('[aria-label^="第 3 组"]')
  await third().trigger('click')
  expect(page.text()).toContain('第 3 组 · ')
  // Makes the page read the activity again while a rep is chosen; the choice has to outlast the
  // new data.
  await invalidateTraining({ activityId })
  await flushPromises()
  expect(third().attributes('aria-pressed')).toBe('true')
  // A second press on the chosen rep takes the choice back.
  await third().trigger('click')
  expect(third().attributes('aria-pressed')).toBe('false')
})

test('pressing a load figure opens its chart', async () => {
  const { page } = await open('6 × 1000 米')
  // Reads the last dialog in the document, and gives an empty text while none is open, so that the
  // matchers get a string at every poll.
  const dialog = () => [...document.querySelectorAll('[role=dialog]')].at(-1)?.textContent ?? ''
  await page.get('[aria-label=点开看负荷比]').trigger('click')
  await expect.poll(dialog).toMatch(/急慢比 \d\.\d\d（/)
  document.querySelector<HTMLElement>('[role=dialog] [aria-label=关闭]')!.click()

  // The chart in the page has to be drawn, slider included, before the figure that opens its large
  // version is pressed.
  await expect.poll(() => page.find('[data-block=loadTrend] [role=slider]').exists()).toBe(true)
  await page.get('[aria-label=点开看训练负荷图]').trigger('click')
  await expect.poll(dialog).toContain('体能曲线')
})

test('the training load opens its chart even if the runner has removed the chart from the page', async () => {
  const { page } = await open('6 × 1000 米')
  // Hides the block through the stored preference. The poll below makes sure that it has gone
  // before the press, as otherwise the test would prove nothing about a removed chart.
  setDisplayPreference('activityLayout', { hidden: ['loadTrend'] })
  await expect.poll(() => page.find('[data-block=loadTrend]').exists()).toBe(false)
  await page.get('[aria-label=点开看训练负荷图]').trigger('click')
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain('体能曲线')
})

test('if the planned session fails to load, the page says so, and shows it after a retry', async () => {
  // Only the path of the schedule is refused, so the page itself still opens and `open` can finish
  // its waiting.
  const { page, call } = await open('6 × 1000 米', '/schedule/query')
  expect(page.text()).toContain('训练计划没加载出来')
  // The service has to answer normally again before the retry, or the second read would fail like
  // the first.
  await call('POST', '/sample/behave')
  await page.get('[data-block=trainingStatus] [role=alert] button').trigger('click')
  await expect.poll(() => page.text()).toContain('训练完成')
  expect(page.text()).not.toContain('没加载出来')
})

test('the page of an activity that was deleted elsewhere says so and leads back', async () => {
  const { page, activityId, call } = await open('骑行')
  // Deletes through the service directly, so the mounted page learns of it only when the next line
  // makes it read again.
  await call('DELETE', `/statistic/train/${activityId}`)
  await invalidateTraining({ activityId })
  await expect.poll(() => page.text()).toContain('训练记录不存在')
  expect(page.find('[aria-label=更多操作]').exists()).toBe(false)
  await page
    .findAll('button')
    .find((button) => button.text() === '返回')!
    .trigger('click')
  expect(page.emitted('back')).toHaveLength(1)
})

test('a photo of an unsupported type can be replaced before the upload, and deleting a photo asks first', async () => {
  const { page, activityId, call } = await open('下肢力量')
  // Asks the service, not the page, so that the counts below show what was really stored or
  // deleted.
  const stored = async () =>
    (await call<{ content: TrainProof[] }>('GET', `/statistic/train/${activityId}/proofs`)).data.content
  const inDialog = <T extends Element>(selector: string) =>
    document.querySelector<T>(`[role=dialog] ${selector}`)!
  // Presses the last button with this text. That is how `press('上传')` can be used twice in a row:
  // the first press opens the dialog, and the second reaches the button inside it, which comes
  // later in the document.
  const press = (text: string) =>
    [...document.querySelectorAll('button')]
      .filter((button) => button.textContent.trim() === text)
      .at(-1)!
      .click()
  async function choose(type: string) {
    const picker = inDialog<HTMLInputElement>('input[type=file]')
    const file = new File(['…'], `watch.${type}`, { type: `image/${type}` })
    // A script can't assign a plain array to `files`, so the property is defined on the element
    // itself. It must be configurable, because choosing a second file redefines it, which would
    // otherwise throw if the input is still the same.
    Object.defineProperty(picker, 'files', { value: [file], configurable: true })
    picker.dispatchEvent(new Event('change'))
    await expect.poll(() => inDialog('form').textContent).toContain(file.name)
  }

  expect(page.text()).toContain('暂无照片')
  press('上传')
  await flushPromises()
  // Submits without a file, which has to be answered by a message in the dialog.
  press('上传')
  await expect.poll(() => inDialog('[role=alert]').textContent).toBe('请选择图片')
  await choose('tiff')
  press('上传')
  await expect.poll(() => inDialog('[role=alert]').textContent).toContain('不支持这种图片格式')
  // The dialog stays open after the refused type, so another file can be chosen in the same form.
  await choose('png')
  press('上传')
  await expect.poll(() => page.text()).toContain('#1')
  expect(page.text()).not.toContain('暂无照片')
  expect(await stored()).toHaveLength(1)

  // The question is answered through the handlers of `useConfirmDialog` instead of its buttons.
  // Each handler is called after the press that asks the question.
  const { handleCancel, handleConfirm } = useConfirmDialog()
  await page.find('[aria-label="删除照片 #1"]').trigger('click')
  handleCancel()
  await flushPromises()
  // Cancelling must leave the photo with the service; only the confirmed second attempt removes
  // it.
  expect(await stored()).toHaveLength(1)
  await page.find('[aria-label="删除照片 #1"]').trigger('click')
  handleConfirm()
  await expect.poll(() => page.text()).toContain('暂无照片')
  expect(await stored()).toEqual([])
})

test('once the runner confirms which planned session a run was, the page shows that session', async () => {
  // Doesn't use `open`, because the run is created by the request below, which also returns its
  // id.
  const runner = clientFor(await startService(), 'runner')
  const { activityId } = (await runner<{ activityId: number }>('POST', '/sample/put-off-run')).data
  await signPageInAs('runner')
  const page = mount(ActivityDetailsView, { props: { id: activityId }, attachTo: document.body })
  const confirm = () => page.findAll('button').find((button) => button.text() === '是这节，连起来')
  await expect.poll(() => confirm()?.exists()).toBe(true)
  // Before the runner confirms, the page mustn't present the session as the run's own.
  expect(page.text()).not.toContain('训练任务')
  await confirm()!.trigger('click')
  await expect.poll(() => page.text()).toContain('训练任务')
})
