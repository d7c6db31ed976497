/*
 * Checks that the confirmation mentions the laps only if they were updated and there is at least
 * one; either condition alone isn't enough.
 */
import { expect, test } from 'vitest'
import { appliedText } from './heart-rate-draft'

const laps = [{ lap: 3, before: 171, after: 152 }]

test.each([
  ['changed a lap', { lapsUpdated: true, laps }, '均值、峰值与圈表已更新'],
  ['was too short to change any lap', { lapsUpdated: true, laps: [] }, '均值与峰值已更新'],
  ['couldn’t be assigned to laps', { lapsUpdated: false, laps }, '均值与峰值已更新'],
])('after a heart rate correction that %s, the card says what was updated', (_, draft, text) => {
  expect(appliedText(draft)).toBe(`已修正，${text}，可在训练页撤销`)
})
