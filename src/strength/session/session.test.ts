/*
 * Mounts the components that show a session's exercises and uses them as a runner would, by
 * reading text and pressing buttons. Buttons and dialogs are searched in the whole document, so
 * tests that press something attach the component to the body, and unmount it at the end to leave
 * the page empty for the next test.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { sessionAuxBlocks } from '@/training/session/blocks'
import PlanAuxiliaryBlock from './PlanAuxiliaryBlock.vue'
import StrengthPlanExercises from './StrengthPlanExercises.vue'

/** Without spaces, which depend on the layout */
const textIn = (element: Element) => element.textContent.replaceAll(/\s/g, '')
/**
 * The rejected promise makes `waitFor` try again until a dialog exists, for up to a minute.
 */
const dialog = () => vi.waitFor(() => document.querySelector('[role="dialog"]') ?? Promise.reject(), 60_000)
/**
 * Presses the first button in the document whose text without spaces, or whose label, is exactly
 * this name. With several alike, the first exercise is the one opened.
 */
async function press(name: string) {
  const isNamed = (button: Element) => [textIn(button), button.getAttribute('aria-label')].includes(name)
  const button = [...document.querySelectorAll('button')].find(isNamed)
  if (!button) throw new Error(`No button ${name}`)
  button.click()
  await nextTick()
}

const reps = (name: string, value: number, fields: TrainTaskNode = {}): TrainTaskNode => ({
  name,
  targetType: 'REPS',
  targetValue: { value },
  ...fields,
})

test('the demonstrations of a session can be opened one after another', async () => {
  const trainTask = {
    repeatance: 3,
    description: '组间休息90秒',
    children: [reps('开合跳', 20), reps('深蹲', 12, { targetWeightKg: 20 }), reps('神秘动作', 5)],
  }
  const session = mount(StrengthPlanExercises, {
    props: { details: { trainTask, description: '先热身。慢下快起。' } },
    attachTo: document.body,
  })
  // The sets of each exercise come from the `repeatance` of the whole task, so 3 rounds with 20
  // repetitions read 3轮×20次.
  expect(textIn(session.element)).toMatch(
    /动作3个.*循环3轮·组间休息90秒.*开合跳暂无演示3轮×20次.*深蹲3轮×12次20kg.*原文（2句）/,
  )
  await press('看演示')
  // An exercise without a demonstration keeps its place in the sequence, so the count starts at
  // 1/3 here.
  expect(textIn(await dialog())).toMatch(/开合跳.*暂无演示.*1\/3/)
  await press('下一个')
  expect(textIn(await dialog())).toMatch(/深蹲.*3轮×12次·20kg.*2\/3/)
  await press('下一个')
  expect(textIn(await dialog())).toMatch(/神秘动作.*3\/3/)
  session.unmount()
})

test('a session without a list of exercises shows its description', () => {
  const session = mount(StrengthPlanExercises, { props: { details: { description: '自由练习。' } } })
  // The original text is split into sentences that are counted and shown without their full stop.
  expect(textIn(session.element)).toBe('动作暂无动作清单原文（1句）自由练习')
})

test('successive sets of one exercise are grouped, each kind with its load and rest', async () => {
  // The last squat follows another exercise, so it must stay apart from the first two, which are
  // neighbours and form one entry.
  const groups = sessionAuxBlocks({
    activityType: 'STRENGTH',
    exercises: [
      { name: '深蹲', sets: 3, reps: 10, restS: 60 },
      { name: '深蹲', sets: 5, reps: 5, restS: 120, load: '80 kg' },
      { name: '臀桥', sets: 4, durationS: 30, restS: 30 },
      { name: '深蹲', reps: 20 },
    ],
  })
  const block = mount(PlanAuxiliaryBlock, { props: { groups }, attachTo: document.body })
  expect(block.findAll('li').map(({ element }) => textIn(element))).toEqual([
    "深蹲3×10休1分钟5×580kg休2分钟···共5组·休2'",
    '臀桥4×30秒休30秒···共4组·休30"',
    '深蹲20次',
  ])
  await press('演示：臀桥')
  expect(textIn(await dialog())).toContain('4×30秒·休30秒')
  block.unmount()
})

test('an empty auxiliary block isn’t shown', () => {
  // A note of just a space must count as no content.
  const empty = { kind: 'cross', title: '交叉训练', note: ' ' } as const
  expect(mount(PlanAuxiliaryBlock, { props: { groups: [empty] } }).text()).toBe('')
})
