// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { markSignedIn, markSignedOut } from '@/lib/session'
import { levelProgressOf } from '../page/summary'
import { sampleProgress } from '../test-progress'
import { accessoryUnlockedByLevelUp, accessoryUnlockStates, type AccessoryUnlocks } from './accessories'
import {
  celebrateLevelUp,
  celebration,
  detectGrowthCelebration,
  levelUpSinceSeen,
  readSeenGrowthLevel,
} from './celebration'
import { celebrationWords } from './words'

/**
 * Level and points equal those of `sampleProgress`, so a case shows a gain only where it changes
 * them.
 */
const before = { level: 10, spiritPower: 65, weekRhythmAwarded: false }
// The +5 is 65 − 60 points. The weekly target adds no points here, so its badge falls back to 20.
// In the last case `spiritPower` is missing, and the gain of 3 comes from `expToday`.
test.each([
  ['the first known state of a runner’s growth isn’t', null, 0, undefined],
  ['a new level is', { ...before, level: 9, spiritPower: 60 }, 5, ['升至 Lv.10', '+5 经验']],
  [
    'a weekly target that may have been reached before isn’t',
    { ...before, weekRhythmAwarded: undefined },
    0,
    undefined,
  ],
  ['a weekly target that has just been reached is', before, 0, ['本周节奏达成', '+20 经验']],
  ['a fall to a lower level isn’t', { level: 12, expToday: 2 }, 3, undefined],
])('%s celebrated', (_, previous, gained, expected) => {
  const found = detectGrowthCelebration(previous, sampleProgress, '')
  const words = found.celebration && celebrationWords(found.celebration)
  expect(found.gained).toBe(gained)
  expect(words ? [words.title, words.badge] : undefined).toEqual(expected)
})

// From 85 to 92 a new tier begins too, at 91, but the look that starts at 90 takes precedence.
// From 9 to 12 the tier at 11 is crossed; from 12 to 14 nothing is, so the text names the level
// itself.
test.each([
  [92, 85, '漂浮光点'],
  [85, 79, '金色描边光'],
  [12, 9, '冠羽初生形态'],
  [14, 12, 'Lv.14 新阶段'],
  [30, 30, null],
  [30, null, null],
])(
  'at level %i, after level %s was seen last, the stage shown as unlocked is %s (null: none)',
  (level, seen, unlocked) => {
    expect(levelUpSinceSeen(level, seen)?.unlockedText ?? null).toBe(unlocked && `解锁：${unlocked}`)
  },
)

// Signing out keeps one test's runner from being the current one in the next.
afterEach(markSignedOut)

test('a new level is celebrated once, and only for the runner who reached it', () => {
  markSignedIn(1)
  // The first level known for a runner is stored silently, as there is nothing to compare it with.
  celebrateLevelUp({ ...sampleProgress, level: 12 })
  expect([celebration.value, readSeenGrowthLevel()]).toEqual([null, 12])

  // The seen level is stored per runner, so level 14 is no rise from the other runner's 12.
  markSignedIn(2)
  celebrateLevelUp({ ...sampleProgress, level: 14 })
  expect(celebration.value).toBeNull()

  markSignedIn(1)
  celebrateLevelUp({ ...sampleProgress, level: 14 })
  expect(celebration.value).toMatchObject({ kind: 'level_up', level: 14, prevLevel: 12 })
  // Changing the account takes the celebration off the screen.
  markSignedIn(2)
  expect(celebration.value).toBeNull()
  // Level 14 was stored when it was celebrated, so coming back brings no second celebration.
  markSignedIn(1)
  celebrateLevelUp({ ...sampleProgress, level: 14 })
  expect(celebration.value).toBeNull()
})

test('no level follows the highest one', () => {
  // At the top both bounds of the level are the same, 3123, and the runner has gone past them. The
  // words must then show no distance to a level 101.
  const top = { ...sampleProgress, level: 100, nextLevelExp: 3123, currentLevelExp: 3123, spiritPower: 3200 }
  expect(levelProgressOf(top)).toBeNull()
  const { celebration: last } = detectGrowthCelebration({ level: 99 }, top, '')
  expect(celebrationWords(last!)).toMatchObject({ title: '升至 Lv.100', subtitle: '已满级' })
})

test('each accessory is unlocked at its own level, or from the start if it has no rule', () => {
  const rule = (minLevel: number) => ({
    label: `${minLevel}`,
    minLevel,
    ruleLabel: `Lv.${minLevel}`,
    check: ({ level }: { level: number }) => ({ unlocked: level >= minLevel, progressHint: '' }),
  })
  const unlocks: AccessoryUnlocks = { baton: rule(5), cap: rule(12), tasuki: rule(20) }
  // The rules at 5 and 12 are both met, and the higher one is returned; 20 is out of reach.
  expect(accessoryUnlockedByLevelUp(4, 12, unlocks)?.value).toBe('cap')
  // The first call has no rise in level, the second uses the default rules, which are empty.
  expect([accessoryUnlockedByLevelUp(12, 12, unlocks), accessoryUnlockedByLevelUp(4, 99)]).toEqual([
    undefined,
    undefined,
  ])
  const open = (states: { unlocked: boolean }[]) => states.filter(({ unlocked }) => unlocked).length
  // At level 10 only the rule of `baton` is met. With the two accessories that have no rule, this
  // makes three of five.
  expect(open(accessoryUnlockStates(sampleProgress, null, unlocks))).toBe(3)
  expect(open(accessoryUnlockStates(null, null))).toBe(5)
})
