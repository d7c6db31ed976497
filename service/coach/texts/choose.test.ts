/*
 * Tests how a typed question finds its script, from the shape that `shapeOf` makes of it to the
 * script or follow-up that is most like it. It runs against the real scripts, not samples, so a
 * new or changed example in them can shift the results here. The later tests check the scripts
 * themselves for repeated ids and questions, dangling references and unknown figures, and how
 * titles are cut.
 */
import { expect, test } from 'vitest'
import { EMPTY_QUESTION } from '../../figures/parsed-question.ts'
import { shapeOf } from '../parsing/shape.ts'
import { findFollowUp, mostSimilarScript } from './choose.ts'
import { questionForms, scripts, scriptWithId, titleFor } from './scripts.ts'

/**
 * A fixed day and a single known name, so that shapes don't depend on when the tests run. Other
 * names in a question aren't recognised as such.
 */
const asked = (text: string) => ({ ...EMPTY_QUESTION, text, shape: shapeOf(text, '2026-12-24', ['陈一鸣']) })

test('questions that differ only in dates, distances or names have the same shape', () => {
  // Last year for September, another ending, another name, a half marathon for 10 km: none of
  // these may change the shape, as examples are compared by shape alone.
  const shape = shapeOf('9月跑了多少公里', '2026-12-24')
  expect(shapeOf('去年跑了多少公里啊？', '2026-12-24')).toBe(shape)
  expect(asked('陈一鸣 10 公里多少').shape).toBe(shapeOf('某人半马多少', '2026-12-24', ['某人']))
})

test('a question finds the script with the most similar examples, or none if nothing is similar', () => {
  // `undefined` stands for questions that have nothing to do with running and must stay below the
  // threshold.
  const expected = {
    间歇中间要歇几分钟: 'rest-between',
    慢跑到底要跑多慢: 'easy-pace',
    上个月一共跑了多少公里: 'own-figures',
    后天的课是什么: 'planned',
    把周四的课挪到周六: 'move-session',
    '周三的课不想跑了 删掉吧': 'clear-days',
    陈一鸣这周跑了多少公里: 'mate-records',
    周日团课都有谁来: 'team-coming',
    跑步前要不要吃点东西: 'before-run',
    '感冒了 能跑步吗': 'ill',
    冰箱里的牛奶放哪层: undefined,
    股票今天涨了没有: undefined,
    怎么给自行车换胎: undefined,
  }
  // All questions are compared as one object, so a failure shows every one that moved to another
  // script, not just the first.
  expect(
    Object.fromEntries(Object.keys(expected).map((text) => [text, mostSimilarScript(asked(text))?.id])),
  ).toEqual(expected)
})

test('a script recognises its own follow-up questions, and no unrelated ones', () => {
  // The search stays within this one script, so a question about the weather has to fail by its
  // low likeness, not because another script wins.
  const rest = scriptWithId('rest-between')
  expect(findFollowUp(rest, asked('那走着歇行吗'))?.say[0]).toContain('慢跑')
  expect(findFollowUp(rest, asked('明天会下雨吗'))).toBeNull()
})

/** Protects the texts from misspelt names: an answer with an unknown figure is never given. */
const FIGURES = `
  able.10k able.10kPace able.shorter able.table ahead.thisWeek ahead.twoWeeks asked.amount asked.day
  asked.fact asked.session away.days beats.added beats.saved before.km build.height build.weight
  change.after change.before change.count change.days change.now change.week checkin.day checkin.word
  cited.text closest.first closest.hours closest.second danger.go danger.said day.free day.name day.planned day.session
  distance.forecast distance.name eased.until entered.day entered.name fresh.hardDay fresh.km hoped.forecast hoped.pace hoped.time hours.runs
  hours.usual injury.days injury.site injury.word kind.count kind.day kind.name kind.weeks lane.pace
  lastRace.firstHalf lastRace.name lastRace.secondHalf lastRace.time lastRun.day lastRun.firstHalf
  lastRun.hr lastRun.km lastRun.lateHr lastRun.paceText lastRun.planned lastRun.secondHalf load.ratio
  me.cadence me.easyHr me.easyLimit me.easyPace me.intervalPace me.runs me.thresholdHr me.thresholdPace
  me.vdot move.from move.less move.session move.taken move.to next.day next.session nextHard.day
  nextWeek.key nextWeek.keyDay nextWeek.km nextWeek.table paces.table profile.maxHr profile.restingHr
  race.days race.forecast race.forecastPace race.goal race.goalPace race.lastHard race.name race.splits
  race.taper race.taperDays race.tiers race.weeks reps.count reps.day reps.first reps.last reps.name
  reps.pace reps.slowest reps.spread reps.table same.change same.place same.table shoe.km shoe.name
  shoe.table sleep.last sleep.usual soFar.text sum.km sum.minutes sum.pace sum.race sum.time swap.one
  swap.other today.session today.whyEasy told.easyPace told.table told.vdot trend.now trend.then
  usual.easyPace usual.hard usual.longKm usual.runs usual.weekKm week.hard week.km week.leftKm week.runs
  year.beforeKm year.km year.longestKm year.runs`

test('no two scripts share an id or a question, the scripts that they name exist, and the texts use exactly the known figures', () => {
  // Keeps what has already occurred further forward: of a, b, a it returns the second a.
  const twice = (all: readonly string[]) => all.filter((one, place) => all.indexOf(one) !== place)
  expect(twice(scripts.map(({ id }) => id))).toEqual([])
  expect(twice(scripts.flatMap((script) => script.asked))).toEqual([])
  // Scripts without `stops` add nothing. Any id that is left over belongs to no script.
  expect(
    scripts.flatMap(({ stops }) => stops ?? []).filter((id) => !scripts.some((one) => one.id === id)),
  ).toEqual([])
  // As JSON, the scripts can be searched in one go, however deeply a text is nested. From
  // {race.goal} the match keeps race.goal.
  const figures = [...JSON.stringify([scripts, questionForms]).matchAll(/\{([a-z]+\.\w+)\}/gi)].map(
    ([, name]) => name!,
  )
  // Works in both directions: a figure in the texts that isn't listed fails, and so does a listed
  // one that no text uses any more. Repeats and order don't matter.
  expect([...new Set(figures)].sort()).toEqual(FIGURES.trim().split(/\s+/).sort())
})

// The cases cover a cut at the first 、 or ？, a final question mark that is dropped, and a name in
// 「」, which is taken instead of the sentence around it.
test('a conversation is named after its first question', () => {
  expect(titleFor('这场比赛跑得怎么样、从哪公里开始掉')).toBe('这场比赛跑得怎么样')
  expect(titleFor('明天练什么？我有点累')).toBe('明天练什么')
  expect(titleFor('分析2026-12-23训练「6 × 1000 米」的负荷、完成度，给下次训练建议。')).toBe('6 × 1000 米')
  expect(titleFor('马拉松专项耐力够吗？')).toBe('马拉松专项耐力够吗')
})
