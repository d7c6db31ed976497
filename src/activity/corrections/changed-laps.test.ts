/*
 * Checks that choices made for certain laps are dropped when the run gets other laps. Both tests
 * mount a component with four laps of a minute each and then pass it only the first two.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import WindowChoice from './heart-rate/WindowChoice.vue'
import LapCorrectionEditor from './laps/LapCorrectionEditor.vue'

const laps = Array.from({ length: 4 }, (_, minute) => ({
  segmentationRevision: 'r1',
  segmentIds: [],
  startTime: `2026-12-18T08:0${minute}:00Z`,
  totalElapsedTimeSeconds: 60,
  totalDistanceMeters: 250,
}))
const fewer = laps.slice(0, 2)

test('the laps chosen for a heart rate correction stay chosen until the laps of the run change', async () => {
  // The model is empty at each mount, so a choice that shows up after mounting again can't have
  // come from the props.
  const open = () => mount(WindowChoice, { props: { laps, trainId: 1, modelValue: [] } })
  let choice = open()
  const chosen = () => choice.emitted('update:modelValue')?.at(-1)?.[0]
  // The fourth lap starts 180 seconds after the first and lasts 60, which gives 180 to 240.
  await choice.findAll('li button')[3]!.trigger('click')
  expect(chosen()).toEqual([{ fromSecond: 180, toSecond: 240 }])
  // The choice is still there when the runner comes back.
  choice.unmount()
  choice = open()
  expect(chosen()).toEqual([{ fromSecond: 180, toSecond: 240 }])
  // A new array with the same laps must not count as a change.
  await choice.setProps({ laps: [...laps] })
  expect(choice.findAll('[aria-pressed=true]').length).toBeGreaterThan(0)
  // The two laps left end at second 120, before the chosen stretch begins.
  await choice.setProps({ laps: fewer })
  expect(chosen()).toEqual([])
})

test('the lap editor drops merged laps once the run no longer has them', async () => {
  // Lap 3 is part of this merged group but missing from the shorter list, so the group can't be
  // kept.
  const groups = [{ lapNumbers: [2, 3], distanceMeters: 400 }]
  const applied = { id: 1, trainResultId: 7, spec: { groups } }
  const editor = mount(LapCorrectionEditor, {
    props: {
      activityId: 7,
      laps,
      state: { activeMode: 'SEGMENTS', applied, originalLaps: laps },
      start: 'applied',
      isShown: true,
      onApplied: () => {},
    },
  })
  expect(editor.text()).toContain('2–3（合并）')
  await editor.setProps({ laps: fewer, state: { originalLaps: fewer } })
  expect(editor.text()).not.toContain('合并）')
  expect(editor.findAll('li')).toHaveLength(2)
})
