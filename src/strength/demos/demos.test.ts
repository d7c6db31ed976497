/*
 * Checks the looping drawings, the dialog around them and the button that opens it. Time and
 * visibility are under the tests' control: fake timers advance the loop, and a stubbed
 * IntersectionObserver hands its callback to `scroll`. A demonstration must therefore be mounted
 * before `scroll` is called, and `scroll` reaches only the observer constructed last.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { coachMoveNameIndex } from '@/training/strength/coach-moves'
import ExerciseClipDialog from './ExerciseClipDialog.vue'
import ExerciseDemoName from './ExerciseDemoName.vue'
import OrvCoachLoop from './OrvCoachLoop.vue'

/** Scrolls the demonstration onto the screen or off it. */
let scroll: (isIntersecting: boolean) => Promise<void>
beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(tell: IntersectionObserverCallback) {
        scroll = async (isIntersecting) => {
          tell([{ isIntersecting }] as never, this as never)
          await nextTick()
        }
      }
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(() => void vi.useRealTimers())

const dialog = () => document.querySelector('[role=dialog]')

test('a demonstration runs only while it is on the screen, and a new one starts with its first drawing', async () => {
  vi.useFakeTimers()
  const loop = mount(OrvCoachLoop, { props: { frames: ['a', 'b', 'c', 'd'] } })
  // Advances the clock by `after` milliseconds from where it stands, then lists the sources of the
  // visible images. Two visible at once would give "a,b" and fail the comparison.
  const shown = async (after: number) => {
    await vi.advanceTimersByTimeAsync(after)
    const visible = loop.findAll('img').filter((image) => !image.classes('invisible'))
    return visible.map((image) => image.attributes('src')).join()
  }
  // Nothing has reported the loop as visible yet, so even after five seconds there is no timer and
  // the first drawing stands.
  expect(await shown(5000)).toBe('a')
  expect(vi.getTimerCount()).toBe(0)

  await scroll(true)
  // The waits add up: still a at 759, b at 760, c at 1520 and a again at 3040, after four drawings
  // of 760 ms.
  expect([await shown(759), await shown(1), await shown(760), await shown(1520)]).toEqual([
    'a',
    'b',
    'c',
    'a',
  ])
  await scroll(false)
  expect(vi.getTimerCount()).toBe(0)

  await scroll(true)
  expect(await shown(1000)).toBe('b')
  // A new array with the same drawings must not restart the loop: 1000 + 520 = 1520 ms gives c.
  // Different drawings do restart it, so e lasts its full 760 ms.
  await loop.setProps({ frames: ['a', 'b', 'c', 'd'] })
  expect(await shown(520)).toBe('c')
  await loop.setProps({ frames: ['e', 'f'] })
  expect([await shown(759), await shown(1)]).toEqual(['e', 'f'])
})

// The still drawing is the one at half the count: index 1 of two, index 2 of four.
test.each([
  [['a', 'b'], 'b'],
  [['a', 'b', 'c', 'd'], 'c'],
])('with reduced motion, a demonstration of the drawings %j only shows %s', async (frames, telling) => {
  vi.useFakeTimers()
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const loop = mount(OrvCoachLoop, { props: { frames } })
  await scroll(true)
  expect(vi.getTimerCount()).toBe(0)
  expect(loop.get('img:not(.invisible)').attributes('src')).toBe(telling)
})

test('the message about a failed picture disappears when another exercise is shown', async () => {
  const clip = mount(ExerciseClipDialog, {
    props: { open: true, coachMove: coachMoveNameIndex.get('平板支撑'), title: '平板支撑' },
    slots: { footer: '3 组' },
  })
  await nextTick()
  expect(dialog()?.textContent).toBe('平板支撑3 组')
  dialog()!.querySelector('img')!.dispatchEvent(new Event('error'))
  await nextTick()
  expect(dialog()?.textContent).toBe('平板支撑加载失败3 组')

  await clip.setProps({ coachMove: coachMoveNameIndex.get('高脚杯深蹲'), title: '哑铃高脚杯深蹲' })
  // The move's own name appears as well, since it differs from the title; above, where both were
  // the same, it appeared once.
  expect(dialog()?.textContent).toBe('哑铃高脚杯深蹲高脚杯深蹲3 组')
  await clip.setProps({ coachMove: null, title: '' })
  expect(dialog()?.textContent).toBe('动作演示暂无演示3 组')
})

test('pressing the name of an exercise opens its demonstration, but doesn’t press the row around it', async () => {
  const onRow = vi.fn()
  const row = (name: string, exerciseId?: string) =>
    mount(
      {
        components: { ExerciseDemoName },
        template: '<li @click="onRow"><ExerciseDemoName :name :exercise-id /></li>',
        setup: () => ({ onRow, name, exerciseId }),
      },
      { attachTo: document.body },
    )
  // A name that is unknown and comes without an id gets no button. With an id, even an unknown
  // name can be pressed.
  expect(row('晨间伸展').find('button').exists()).toBe(false)
  const unknownName = row('早上的那个动作', '0705').get('button')
  expect(unknownName.attributes('aria-label')).toBe('查看 早上的那个动作 动作演示')
  await unknownName.trigger('click')
  await expect.poll(() => dialog()?.textContent).toContain('侧桥')
  await flushPromises()
  expect(onRow).not.toHaveBeenCalled()
})
