/*
 * Checks the rules that turn sports, zones, step intensities and the coach's texts into what
 * runners read, and the order of a team's sessions. Many cases are tables whose keys are inputs
 * and whose values are the expected outputs, so one comparison covers a whole table. The functions
 * under test come from several modules and share no state here, so the groups can run in any
 * order.
 */
import { describe, expect, it } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import {
  formatPaceText,
  isPlaceholderSessionName,
  localizeUnits,
  paceRangeFromText,
  paceFromText,
  parseWhyField,
  trailingRepeatCount,
} from './coach-words'
import { hasTrainingTarget, intensityText, isRecoveryStep, singleRepeatBlock } from './tree'
import { normalizeSportType, sportLabel, strengthSubSportLabel, trainingKindOf } from './sport'
import { rewriteZoneNames, zoneCssVar, zoneFromRunningName, zoneNameForSport, zoneNumber } from './zone-names'
import { sessionTimePlaceText, sortTeamPlansByClock } from './time-place'

/**
 * Passes each key to `write` as its only argument and keeps the key, so a failed comparison shows
 * which input went wrong.
 */
const textsOf = (write: (text: string) => unknown, texts: object) =>
  Object.fromEntries(Object.keys(texts).map((text) => [text, write(text)]))

describe('sports', () => {
  it('are recognised by the various names that devices and people give them', () => {
    const sports = {
      bike: 'RIDE',
      Bike: 'RIDE',
      骑行: 'RIDE',
      ' run ': 'RUN',
      '': 'OTHER',
      kayaking: 'OTHER',
    }
    expect(textsOf(normalizeSportType, sports)).toEqual(sports)
    // An unknown sport keeps its own trimmed name. `constructor` is among them because a plain
    // object used as a lookup table would find an inherited member under that key.
    const labels = {
      'Trail Running': '越野跑',
      'trail-running': '越野跑',
      'table tennis': '乒乓球',
      ride: '骑行',
      gym: '力量训练',
      ' kayaking ': 'kayaking',
      constructor: 'constructor',
      '': '其他',
    }
    expect(textsOf(sportLabel, labels)).toEqual(labels)
    expect([strengthSubSportLabel('gym', 'Pilates'), strengthSubSportLabel('run', 'Pilates')]).toEqual([
      '普拉提',
      null,
    ])
  })

  // The finer sub-sport outranks the sub-sport, which outranks the sport: RUN with hiking is
  // cross, and adding yoga makes it recovery_other. A sub-sport that says nothing, like generic,
  // leaves the decision to the sport.
  it.each([
    ['RUN', 'treadmill_running', undefined, 'running'],
    ['OTHER', 'ultra run', undefined, 'running'],
    ['RUN', 'hiking', undefined, 'cross'],
    ['RUN', 'hiking', 'yoga', 'recovery_other'],
    ['RUN', 'generic', undefined, 'running'],
    ['SWIM', null, undefined, 'cross'],
    ['gym', '', undefined, 'auxiliary'],
    ['', undefined, undefined, 'recovery_other'],
  ])(
    'an activity with the sport %j, the sub-sport %j and the finer sub-sport %j counts as %s',
    (sport, subSport, finer, kind) => {
      expect(trainingKindOf(sport, subSport, finer)).toBe(kind)
    },
  )
})

describe('zones', () => {
  it('have a number, a colour, and a name that depends on the sport', () => {
    const names = [null, 'RIDE', 'OTHER'].map((sport) => zoneNameForSport('Z2', sport))
    expect(names).toEqual(['有氧基础', '耐力骑', ''])
    expect([zoneFromRunningName(' 重复跑 '), zoneFromRunningName('快跑')]).toEqual(['Z6', undefined])
    // A missing zone gives 0, but a text without a readable number gives -1.
    expect([zoneNumber('Z7'), zoneNumber(''), zoneNumber(null), zoneNumber('Zx')]).toEqual([7, 0, 0, -1])
    expect([zoneCssVar('z5'), zoneCssVar('Z8')]).toEqual(['--intensity-interval', '--intensity-unknown'])
  })

  // In the first text the name already follows its key, so only the key goes; otherwise the result
  // would say 有氧基础 twice.
  it('have names that replace keys like Z2 in a text, but aren’t repeated if they already follow', () => {
    const texts = {
      'Z2 有氧基础跑': '有氧基础跑',
      Z2跑: '有氧基础跑',
      '先 Z1，再 Z3（Z3 阈值强度）': '先 恢复强度，再 阈值强度（阈值强度）',
    }
    expect(textsOf(rewriteZoneNames, texts)).toEqual(texts)
    expect(rewriteZoneNames('Z2', 'OTHER')).toBe('Z2')
  })
})

describe('the intensity of a step', () => {
  const pace = (mode: string, from: number, to: number) => ({ mode, from, to })

  // Running paces are seconds per kilometre and swimming paces seconds per 100 metres: 330 is 5:30
  // and 105 is 1:45. The ends keep their given order, and equal ends are written once. A heart
  // rate range up to 120% gives no text.
  it.each([
    ['RUNNING_PACE', pace('ABSOLUTE', 330, 300), '5:30–5:00/公里'],
    ['RUNNING_PACE', pace('ABSOLUTE', 300, 300), '5:00/公里'],
    ['RUNNING_PACE', pace('RELATIVE', 90, 95), '阈值配速 90-95%'],
    ['CYCLING_POWER', pace('ABSOLUTE', 200, 220), '200-220 W'],
    ['CYCLING_POWER', { mode: 'ZONE', zone: 'Z4' }, '阈值骑'],
    ['SWIMMING_PACE', pace('ABSOLUTE', 105, 100), '1:45–1:40/100 米'],
    ['SWIMMING_PACE', pace('RELATIVE', 90, 95), 'CSS 90-95%'],
    ['MAXIMUM_HEART_RATE', { from: 60, to: 75 }, '最大心率 60-75%'],
    ['MAXIMUM_HEART_RATE', { from: 60, to: 120 }, ''],
    ['RUNNING_PACE', { mode: 'ABSOLUTE' }, ''],
    ['NO_SET', { any: 0 }, ''],
  ])('of type %s with the value %o is written "%s"', (intensityType, intensityValue, text) => {
    const step = { targetType: 'TIME', intensityType, intensityValue }
    expect(intensityText(step)).toBe(text)
    // The step lies two levels down beside an empty node, so the search must go through the whole
    // tree. A step counts as a target exactly when it has a text.
    expect(hasTrainingTarget({ children: [{}, { children: [step] }] })).toBe(text !== '')
  })
})

describe('the workout tree', () => {
  const repeats = (count: number, ...names: string[]): TrainTaskNode => ({
    repeatance: count,
    children: names.map((name) => ({ name })),
  })

  // Matching a part of the name isn't enough: 间歇 contains 歇 but is an interval, and 恢复强度 is the
  // name of a zone.
  it('recognises a recovery by its name, and takes no interval or zone with a similar name for one', () => {
    const steps = {
      恢复强度: false,
      慢跑恢复: true,
      歇: true,
      歇一会: false,
      间歇慢跑: true,
      间歇: false,
      '': false,
    }
    expect(textsOf((name) => isRecoveryStep({ name }), steps)).toEqual(steps)
    // A node with a list of children is a block, not a step, even if the list is empty.
    expect(isRecoveryStep({ name: '恢复', children: [] })).toBe(false)
  })

  it('has a main block of repeats only if there is exactly one', () => {
    const block = repeats(6, '快跑', '慢跑恢复')
    const workout = (...children: TrainTaskNode[]) => ({
      repeatance: 1,
      children: [{ name: '热身' }, ...children],
    })
    // The block sits inside another node without a repeat count, and the outer count of 1 doesn't
    // make the workout itself a block of repeats.
    expect(singleRepeatBlock(workout({ children: [block] }))).toEqual({
      repeats: 6,
      work: { name: '快跑' },
      recovery: { name: '慢跑恢复' },
      steps: block.children,
    })
    // The only step of a block is its work, even when its name means recovery.
    expect(singleRepeatBlock(repeats(4, '恢复'))?.recovery).toBeNull()
    expect(singleRepeatBlock(workout(block, repeats(2, '冲刺')))).toBeNull()
    expect(singleRepeatBlock(workout(repeats(3)))).toBeNull()
  })
})

describe('texts by the coach', () => {
  it('are shown with the faster pace of a range first', () => {
    // Clocks are compared as durations: 9:50 is 590 s and 10:10 is 610 s, so that range keeps its
    // order, which comparing texts would reverse. Times with hours aren't paces and stay
    // untouched.
    const paces = {
      '5:30 ~ 5:00': '5:00–5:30/公里',
      '9:50-10:10/km': '9:50–10:10/公里',
      ' 4:30 ': '4:30/公里',
      '1:10:00-1:05:00 完赛': '1:10:00-1:05:00 完赛',
      轻松: '轻松',
    }
    expect(textsOf(formatPaceText, paces)).toEqual(paces)
    const values = { '4:10-4:00/km': "4'00–4'10", '慢于 5:45': "慢于 5'45", 轻松: '轻松', '': undefined }
    expect(textsOf((text) => paceFromText(text)?.value, values)).toEqual(values)
    expect([
      paceRangeFromText('从 5:30 到 5:00'),
      paceRangeFromText('5:30 上下'),
      paceRangeFromText(''),
    ]).toEqual(['5:00–5:30', '5:30', null])
  })

  it('are shown with Chinese units', () => {
    // An m counts as metres only after a digit, at the end of a word and without a slash behind
    // it. So 400m changes even directly before Chinese text, while 200m/组 and 3 moves don't.
    const texts = {
      '5km @ 4:30/km': '5 公里 · 4:30/公里',
      '8x400m慢跑 90 mins': '8x400 米慢跑 90 分钟',
      '200m/组 3 moves': '200m/组 3 moves',
    }
    expect(textsOf(localizeUnits, texts)).toEqual(texts)
  })

  it('are searched for a reason, a placeholder and a number of repeats', () => {
    expect(parseWhyField(' 放松跑 ')).toEqual({ text: '放松跑', why: null })
    expect(parseWhyField('{"why":" 打底 "}')).toEqual({ text: null, why: '打底' })
    // Broken JSON yields neither text nor reason, so a runner never sees the raw notes.
    expect(parseWhyField('{"why":')).toEqual({ text: null, why: null })
    expect(['', ' AI Generated Session ', '长距离'].map(isPlaceholderSessionName)).toEqual([
      true,
      true,
      false,
    ])
    expect(['高抬腿 × 3 组', '后踢腿x2', '30 米 3 次'].map(trailingRepeatCount)).toEqual([3, 2, null])
  })
})

describe('the start of a session', () => {
  // An exact time on a quarter hour wins even over a contradicting slot: 07:15 is shown despite
  // PM.
  it('is shown if it is on a quarter hour, otherwise only as morning or afternoon', () => {
    expect(sessionTimePlaceText({ scheduledTime: ' 07:15 ', slot: 'PM', location: '东门' })).toBe(
      '07:15 · 东门',
    )
    expect(sessionTimePlaceText({ scheduledTime: '07:10', slot: 'pm' })).toBe('下午')
    expect(sessionTimePlaceText(null)).toBe('')
  })

  it('decides the order of a team’s sessions on a day, in the runner’s time zone', () => {
    const plan = (id: number, rawTeam: object, date = '2026-03-09') => ({ id, date, rawTeam })
    const plans = [
      plan(1, {}),
      plan(2, { createdAt: '2026-03-01T00:00:00Z' }),
      plan(3, { details: { scheduledTime: '07:00' } }),
      plan(4, { earliestMatchedStart: '2026-03-08T22:30:00Z' }),
      plan(5, {}, '2026-03-08'),
    ]
    const idsIn = (timeZone: string) => sortTeamPlansByClock(plans, timeZone).map(({ id }) => id)
    // The date comes first, then the time of day. 22:30 UTC is 06:30 in Shanghai, before plan 3 at
    // 07:00, but 18:30 in New York, after it. Plans 2 and 1 have no start time and come last.
    expect(idsIn('Asia/Shanghai')).toEqual([5, 4, 3, 2, 1])
    expect(idsIn('America/New_York')).toEqual([5, 3, 4, 2, 1])
  })
})
