import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { signPageInAs } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { DateKey } from '@/lib/time'
import PlanDateField from './PlanDateField.vue'
import PlanLocationField from './PlanLocationField.vue'
import PlanTimeField from './PlanTimeField.vue'
import type { PlanSlot } from '@/training/plan/plan-pickers'

const nameOf = (button: Element) => button.getAttribute('aria-label') ?? button.textContent!.trim()
const named = (name: string) =>
  [...document.querySelectorAll('button')].filter((button) => nameOf(button) === name).at(-1)

async function press(...names: string[]) {
  for (const name of names) {
    await expect.poll(() => named(name)).toBeTruthy()
    named(name)!.click()
    await nextTick()
  }
}

/** The tests run in New York's time zone, so the field says that its times are Chinese. */
test('a session’s time can be set before or after noon, and removed again', async () => {
  const field = mount(PlanTimeField, {
    props: {
      session: 'PM' as PlanSlot,
      time: '',
      'onUpdate:session': (session) => field.setProps({ session }),
      'onUpdate:time': (time) => field.setProps({ time }),
    },
    attachTo: document.body,
  })
  await press('时间：下午（中国时间）')
  expect(document.body.textContent).toContain('--:--')
  expect(named('12 点')).toBeTruthy()

  await press('上午', '0 点', '下午')
  expect(document.body.textContent).toContain('12:--')
  await press('上午', '30 分')
  expect(field.props()).toMatchObject({ session: 'TIME', time: '00:30' })

  await press('时间：00:30（中国时间）', '不定时间')
  expect(field.props()).toMatchObject({ session: 'UNSPECIFIED', time: '' })
})

test('if the marks for one month arrive late, they don’t appear in the next month', async () => {
  const answers: ((days: DateKey[]) => void)[] = []
  const marked = vi.fn(
    (_first: DateKey, _last: DateKey) => new Promise<DateKey[]>((answer) => answers.push(answer)),
  )
  const field = mount(PlanDateField, {
    props: { modelValue: '2027-02-10', today: '2027-02-01', marked },
    attachTo: document.body,
  })
  await press('日期：2/10 周三', '下个月')
  expect(marked.mock.calls).toEqual([
    ['2027-02-01', '2027-02-28'],
    ['2027-03-01', '2027-04-04'],
  ])
  answers[1]!(['2027-03-05'])
  answers[0]!(['2027-03-09'])
  await press('3/5 周五，已有课')
  expect(field.emitted('update:modelValue')).toEqual([['2027-03-05']])
})

test('linking a segment fills in its name as the location, and typing another location unlinks the segment', async () => {
  await startService()
  await signPageInAs('runner')
  const field = mount(PlanLocationField, {
    props: { modelValue: '', 'onUpdate:modelValue': (modelValue) => field.setProps({ modelValue }) },
    attachTo: document.body,
  })
  await press('关联赛段')
  const lake = () =>
    [...document.querySelectorAll('button')].find((button) =>
      /^环湖一圈7\.1 公里 · \d+ 人跑过$/.test(nameOf(button)),
    )
  // The first request waits until the service has searched all runs for segments.
  await expect.poll(lake).toBeTruthy()
  // Another segment, under the name that the runner's team gave it
  expect(document.body.textContent).toContain('灯杆公里')
  lake()!.click()
  await nextTick()
  expect(field.props('modelValue')).toBe('环湖一圈')
  expect(field.text()).toContain('赛段 · 环湖一圈')

  await field.setProps({ modelValue: '环湖一圈，南门' })
  expect(field.get<HTMLInputElement>('input').element.value).toBe('环湖一圈，南门')
  await field.setProps({ modelValue: '环湖一圈' })
  await press('取消关联赛段')
  expect(field.props('modelValue')).toBe('')
})
