/*
 * Runs the chart panel with its notes against a service started for each test, from the buttons
 * and fields a runner uses to what is stored afterwards. `openChart` signs in, picks a run and
 * mounts the panel; a test then works in the form and compares the page with the service's own
 * list. Other clients of the same service play a second device or another runner. Saving and
 * loading are asynchronous, so their results are polled for, and confirmation dialogs are answered
 * through the state that the page shares with the test.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { scheduleApi, type TrainNote } from '@/lib/api/schedule'
import { useConfirmDialog } from '@/lib/confirm'
import { mayLeavePage } from '@/lib/leaving'
import { markSignedOut } from '@/lib/session'
import { segmentationLaps, segmentationOf } from '@/training/zones/segmentation'
import { clientFor } from '../../../../tests/support/people.ts'
import { signPageInAs } from '../../../../tests/support/client.ts'
import { startService } from '../../../../tests/support/service.ts'
import { readTrack } from '@/training/track'
import ActivityChartPanel from '../ActivityChartPanel.vue'
import { chartFiguresOf } from '../figures'

/**
 * Mounts the panel for a run of the signed-in runner. A given `note` is stored before mounting, so
 * the panel finds it with its first read.
 */
async function openChart({
  readonly = false,
  note,
}: { readonly?: boolean; note?: Omit<TrainNote, 'id'> } = {}) {
  // The tests share one page session, so the previous test's sign-in has to end before the new
  // service gets its own.
  markSignedOut()
  const service = await startService()
  const userId = await signPageInAs('runner')
  const { data } = await scheduleApi.querySchedule({ dateFrom: '2000-01-01', dateTo: '2100-01-01', userId })
  const trainId = data.trainResults.find(({ trainResult }) => trainResult.activityType === 'RUN')!.trainResult
    .id
  if (note) await scheduleApi.createTrainNote(trainId, note)
  const { trainResult, trainingLoadSegments } = (await scheduleApi.getTrainResultById(trainId)).data
  const segmentation = segmentationOf(trainResult)
  const figures = chartFiguresOf({
    track: readTrack(trainResult)!,
    laps: segmentationLaps(segmentation),
    trainingLoadSegments: trainingLoadSegments ?? [],
    segmentation,
    isRide: false,
  })
  const chart = mount(ActivityChartPanel, {
    props: { figures, trainId, readonly },
    attachTo: document.body,
  })
  // Finds a button by its exact text and fails if there is none, so it also checks that the button
  // is on offer.
  const press = (text: string) =>
    chart
      .findAll('button')
      .find((button) => button.text() === text)!
      .trigger('click')
  /** Chooses a later moment; by keyboard, because elements have no size in this test. */
  async function lookFurther() {
    // Each call moves on from where the cursor stands, so a second call reaches another moment
    // than the first.
    const cursor = chart.get('[aria-label=时刻]')
    await cursor.trigger('keydown', { key: 'PageUp' })
    await cursor.trigger('keydown', { key: 'Enter' })
  }
  return { chart, press, lookFurther, trainId, service }
}

test('a runner adds a note to a moment, changes it and deletes it', async () => {
  const { chart, press, lookFurther, trainId, service } = await openChart()
  await lookFurther()
  expect(chart.get('[aria-label=该时刻数据]').text()).toContain(' bpm')
  expect(chart.find('form').exists()).toBe(false)

  await press('记录这一刻…')
  // A form with neither text nor figures is refused.
  await chart.get('form').trigger('submit')
  expect(chart.get('[role=alert]').text()).toBe('请填写文字或数据')
  await press('添加')
  await chart.get('[aria-label=指标名]').setValue('乳酸')
  // The comma makes this ambiguous between 1200 and 1.2, and the form refuses it instead of
  // choosing.
  await chart.get('[aria-label=数值]').setValue('1,200')
  await chart.get('form').trigger('submit')
  expect(chart.get('[role=alert]').text()).toBe('「乳酸」只能填数字')
  // A full-width digit and a full-width comma, as a Chinese keyboard types them, are read as 3.4.
  await chart.get('[aria-label=数值]').setValue('３，4')
  await press('添加')
  // A figure without a number isn't saved.
  await chart.findAll('[aria-label=指标名]')[1]!.setValue('体感')
  await chart.get('form').trigger('submit')
  await expect.poll(() => chart.text()).toContain('乳酸 3.4')
  expect(chart.find('form').exists()).toBe(false)

  const path = `/statistic/train/${trainId}/notes`
  const listed = async () => (await scheduleApi.listTrainNotes(trainId)).data
  const [note] = await listed()
  expect(note).toMatchObject({ note: null, metrics: [{ label: '乳酸', value: 3.4 }] })
  // The note belongs to the moment chosen with the cursor, not to the start of the run.
  expect(note!.offsetSeconds).toBeGreaterThan(60)
  // To another runner the notes look as if they didn't exist: the answer is 404, not an empty
  // list.
  expect((await clientFor(service, 'veteran')('GET', path)).status).toBe(404)

  await chart.get('[aria-label=编辑标注]').trigger('click')
  // The tags have to appear as plain text in the list; if they were rendered as HTML, the text
  // compared below would lack them.
  await chart.get('textarea').setValue('  <b>左腿</b>有点紧 ')
  await chart.get('form').trigger('submit')
  await expect.poll(() => chart.get('li').text()).toContain('<b>左腿</b>有点紧')

  await chart.get('[aria-label=编辑标注]').trigger('click')
  await press('删除')
  // Deleting waits for a confirmation, which is given here without a click on the dialog.
  useConfirmDialog().handleConfirm()
  await expect.poll(() => chart.find('li').exists()).toBe(false)
  expect(await listed()).toEqual([])
})

test('a new note is stored only once, even if the service’s answer is lost', async () => {
  const { chart, press, lookFurther, trainId, service } = await openChart()
  await lookFurther()
  await press('记录这一刻…')
  await chart.get('textarea').setValue('左腿有点紧')
  const path = `/statistic/train/${trainId}/notes`
  // Makes the service cut off its answer to the next POST to this path, once. The form is
  // submitted a single time below and has to find out by itself that the note was stored.
  await clientFor(service, 'runner')('POST', '/sample/cut', { path, method: 'POST', times: 1 })
  await chart.get('form').trigger('submit')
  await expect.poll(() => chart.find('form').exists()).toBe(false)
  const { data } = await scheduleApi.listTrainNotes(trainId)
  expect(data.map(({ note }) => note)).toEqual(['左腿有点紧'])
})

test('a note that was changed on another device is only overwritten if the runner agrees', async () => {
  const { chart, trainId, service } = await openChart({ note: { offsetSeconds: 61, note: '左膝疼' } })
  const phone = clientFor(service, 'runner')
  const listed = async () => (await scheduleApi.listTrainNotes(trainId)).data
  await expect.poll(() => chart.find('[aria-label=编辑标注]').exists()).toBe(true)
  await chart.get('[aria-label=编辑标注]').trigger('click')
  await chart.get('textarea').setValue('左膝有点紧')
  await expect.poll(() => chart.get('form').text()).toContain('团队可见')

  // Both sides change the text, but only the phone adds a figure. So the dialog names the text
  // alone, and agreeing must not remove the figure.
  const newer = { offsetSeconds: 61, note: '左膝外侧疼 6 分', metrics: [{ label: '疼', value: 6 }] }
  await phone('PUT', `/statistic/train/notes/${(await listed())[0]!.id}`, newer)
  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  await chart.get('form').trigger('submit')
  await expect.poll(() => confirmState.open).toBe(true)
  expect(confirmState.description).toContain('「文字」')
  handleCancel()
  // Declining stores nothing, but the list already shows the phone's version while the form stays
  // open.
  await expect.poll(() => chart.get('li').text()).toContain(newer.note)
  expect(await listed()).toMatchObject([newer])

  // Declining once doesn't count as consent: the next attempt asks again.
  await chart.get('form').trigger('submit')
  await expect.poll(() => confirmState.open).toBe(true)
  handleConfirm()
  await expect.poll(() => chart.find('form').exists()).toBe(false)
  // The merged note has the text from this form and the figure from the phone.
  expect(await listed()).toMatchObject([{ ...newer, note: '左膝有点紧' }])
})

test('saving a note that was deleted on another device creates it again', async () => {
  const { chart, trainId, service } = await openChart({ note: { offsetSeconds: 61, note: '左膝疼' } })
  const listed = async () => (await scheduleApi.listTrainNotes(trainId)).data
  await expect.poll(() => chart.find('[aria-label=编辑标注]').exists()).toBe(true)
  await chart.get('[aria-label=编辑标注]').trigger('click')
  await chart.get('textarea').setValue('左膝外侧疼')
  // Deletes the note behind the open editor's back, so there is nothing left to update when the
  // form is submitted.
  await clientFor(service, 'runner')('DELETE', `/statistic/train/notes/${(await listed())[0]!.id}`)
  await chart.get('form').trigger('submit')
  await expect.poll(() => chart.find('form').exists()).toBe(false)
  expect(await listed()).toMatchObject([{ offsetSeconds: 61, note: '左膝外侧疼' }])
})

test('a note that the runner is writing stays until it is saved or discarded', async () => {
  const { chart, press, lookFurther } = await openChart()
  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  await lookFurther()
  await press('记录这一刻…')
  await chart.get('textarea').setValue('左腿有点紧')
  // The first `dd` shows the time of the chosen moment.
  const time = chart.get('dd').text()

  // Choosing another moment shows other values, but the note keeps its time.
  await lookFurther()
  expect(chart.get('dd').text()).not.toBe(time)
  expect(chart.get('[aria-label=该时刻数据] h3').text()).toContain(time)
  await chart.get('[aria-label=关闭]').trigger('click')
  expect(confirmState.open).toBe(true)
  handleCancel()
  // With unsaved text this is a promise that waits for the dialog, so the dialog has to be
  // answered before the result is awaited.
  const mayLeave = mayLeavePage()
  handleCancel()
  expect(await mayLeave).toBe(false)
  expect(chart.get('textarea').element.value).toBe('左腿有点紧')

  await press('取消')
  handleConfirm()
  await expect.poll(() => chart.find('textarea').exists()).toBe(false)
  // Without unsaved text the answer is a plain `true`, with no dialog.
  expect(mayLeavePage()).toBe(true)
})

test('somebody who looks at another runner’s run can read its notes, but not write any', async () => {
  const { chart, lookFurther } = await openChart({
    readonly: true,
    note: { offsetSeconds: 61, note: '起跑太快' },
  })
  // 61 seconds are shown as 1:01, followed directly by the text and no buttons.
  await expect.poll(() => chart.get('li').text()).toBe('1:01起跑太快')
  await lookFurther()
  expect(chart.get('[aria-label=该时刻数据]').text()).not.toContain('记录这一刻')
  expect(chart.find('[aria-label=编辑标注]').exists()).toBe(false)
})
