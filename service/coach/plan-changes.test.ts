/*
 * Talks to the coach as the sample people do, and checks the last answer: its words, its card, or
 * the draft whose id stands in the results of its calls. What is expected is mostly worked out
 * from the sample plan itself, so the cases follow that plan instead of repeating it. One world
 * and one glance at it are made while the file loads and are shared; talks that would save
 * something get a fresh world. All of it depends on the clock standing at the same Monday, both at
 * loading and in each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { glanceAt } from '../figures/glance.ts'
import { isHard, ownAhead, type Due } from '../figures/plan.ts'
import { nextRace } from '../figures/races.ts'
import { dayText, shortNumber, spaced } from '../figures/words.ts'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { planDraftOf } from '../plans/draft.ts'
import { draftInWords } from './draft-told.ts'
import { entersRace, saveGoal } from './goal-cards.ts'
import { scripts } from './scripts.ts'
import { isLong } from './other-day.ts'
import { coachIsReady, firstSentence, talkWith } from '../../tests/support/coach.ts'

coachIsReady()

/** A Monday: what stands in the next days depends on it. */
const setClock = () => void vi.setSystemTime('2026-12-28T12:00:00+08:00')
// Set here as well as before each test: the world and the glance below are made while the file
// loads, before any hook runs.
setClock()
beforeEach(setClock)

/**
 * The expected lengths come from one glance at this world, so a talk that changes the calendar or
 * a goal for good needs a world of its own.
 */
const world = createWorld()
const userId = sampleId.runner
const glance = glanceAt(world, userId)
const { today } = glance

/** Two runs of different days that one can name by their weekday, each as long as it says */
function twoRuns(): [Due, Due] {
  // Hard and long runs are left out because a wish to put something on their day may be answered
  // without a draft, which would spoil the plain swaps below.
  const near = ownAhead(glance).filter(
    ({ day, session }) =>
      day > today &&
      /^(明天|周.)$/.test(dayText(day, today)) &&
      session.isRun &&
      !isHard(session) &&
      !isLong(session),
  )
  // The sample plan must hold two such runs on different days within reach of the clock's Monday;
  // otherwise the tests have nothing to name.
  const first = near[0]!
  return [first, near.find(({ day }) => day !== first.day)!]
}
const [one, other] = twoRuns()
const [oneDay, otherDay] = [one, other].map(({ day }) => dayText(day, today))

/** What the last draft of a talk makes of its days: the lengths of their runs */
function draftAfter(questions: readonly string[]): Record<DateKey, number[]> | null {
  // Only the last answer counts: a draft from earlier in the talk isn't found, so null means that
  // the last words made none.
  const { steps } = talkWith(world, 'runner', questions).at(-1)!
  // The results are JSON text, so the id is searched for in all of them joined, and the first one
  // is taken.
  const [, id] =
    /"generatedPlanId":(\d+)/.exec(steps.flatMap(({ calls }) => calls.map(({ result }) => result)).join()) ??
    []
  // Only a draft that changes days has these; one that merely brings new sessions gives null as
  // well.
  const days = id ? planDraftOf(world, userId, Number(id))?.changes?.days : undefined
  if (!days) return null
  // An empty list is a day whose runs are gone, while a missing date is a day that the draft
  // doesn't touch. Strength and other sports are left out.
  return Object.fromEntries(
    days.map(({ date, after }) => [
      date,
      after.flatMap(({ activityType, trainTask }) =>
        activityType === 'RUN' && trainTask ? Math.round(treeDistanceKm(trainTask)) : [],
      ),
    ]),
  )
}

/**
 * Rounded as draftAfter rounds, so that planned and drafted lengths can be compared.
 */
const kmOf = ({ session }: Due) => Math.round(session.km)

test('a draft does what was said, and what is said to it makes a new one that keeps the rest', () => {
  // Each record names all the days of the draft, so a day changed by the way fails the case. A
  // shorter run keeps three quarters: 8 km become 6.
  const talks: [string[], Record<DateKey, number[]> | null][] = [
    // Nobody runs twice on a day, and nothing is lost: what stood there changes places.
    [[`把${oneDay}的课挪到${otherDay}`], { [one.day]: [kmOf(other)], [other.day]: [kmOf(one)] }],
    // After a run that was told of it is a wish, too.
    [
      ['上次间歇跑得怎么样', `把${oneDay}的课挪到${otherDay}`],
      { [one.day]: [kmOf(other)], [other.day]: [kmOf(one)] },
    ],
    [[`${oneDay}练什么`, '太长了 短一点'], { [one.day]: [Math.round(one.session.km * 0.75)] }],
    [
      [`${oneDay}练什么`, `${otherDay}呢`, '这两个能换一下吗'],
      { [one.day]: [kmOf(other)], [other.day]: [kmOf(one)] },
    ],
    [[`${oneDay}练什么`, `挪到${otherDay}`], { [one.day]: [kmOf(other)], [other.day]: [kmOf(one)] }],
    [
      [`把${oneDay}的课挪到${otherDay}`, `那${otherDay}原来的课删了吧`],
      { [one.day]: [], [other.day]: [kmOf(one)] },
    ],
    [[`${oneDay}的课删了 ${otherDay}改成3公里`], { [one.day]: [], [other.day]: [3] }],
    [[`${oneDay}改成3公里`, '算了还是4公里'], { [one.day]: [4] }],
    [[`${oneDay}改成3公里`, `${otherDay}也改成4公里`], { [one.day]: [3], [other.day]: [4] }],
    [[`${oneDay}改成3公里`, '算了不改了'], null],
    [[`${oneDay}改成多少公里好`], null],
    // What is said of a draft is said of what came of it.
    [
      [`把${oneDay}的课挪到${otherDay}`, '再短一点'],
      { [one.day]: [kmOf(other)], [other.day]: [Math.round(one.session.km * 0.75)] },
    ],
    [[`${oneDay}改成3公里`, `${otherDay}也这么改`], { [one.day]: [3], [other.day]: [3] }],
    [[`${oneDay}改成3公里`, '配速六分半'], { [one.day]: [3] }],
    // A pace is no length, and minutes are no kilometres.
    [[`${oneDay}改成3公里 配速六分钟一公里`], { [one.day]: [3] }],
    // The reason has words of its own, and takes nothing from the wish.
    [[`${oneDay}的砍一半 晚上要陪爸妈吃饭`], { [one.day]: [Math.round(one.session.km / 2)] }],
    [[`${oneDay}改成3公里`, `太累了 那还是2公里吧`], { [one.day]: [2] }],
    // What is said next changes that part of the wish alone.
    [[`${oneDay}${otherDay}都改成3公里`, `${otherDay}的不用改了`], { [one.day]: [3] }],
    [[`${oneDay}改成3公里`, `说错了 是${otherDay}`], { [other.day]: [3] }],
    [[`${oneDay}改成3公里`, `放到${otherDay}吧`, '4公里'], { [one.day]: [kmOf(other)], [other.day]: [4] }],
    [[`把${oneDay}的课挪到${otherDay}`, `挪${otherDay}不行`, `还是${oneDay}跑吧`], null],
    // What was done is no wish, and what asks changes nothing.
    [['刚才那节课我没跑完 只跑了一半'], null],
    [[`${oneDay}改成3公里`, '是不是太少了'], null],
    [[`${oneDay}改成3公里`, `${otherDay}还跑吗`], null],
    [[`${oneDay}改成3公里`, '3 要补给吗'], null],
    // A complaint asks for less, and takes nothing out.
    [[`${oneDay}的课太难了`], { [one.day]: [Math.round(one.session.km * 0.75)] }],
    [[`${oneDay}改成3公里`, '怕起不来怎么办', '那改成2公里'], { [one.day]: [2] }],
  ]
  // The questions stand on both sides, so that a failure shows which talk it was.
  for (const [questions, days] of talks)
    expect({ questions, days: draftAfter(questions) }).toEqual({ questions, days })
})

test('a session that is called by its length, or by the day to which it goes, is the one that changes', () => {
  const long = ownAhead(glance).find(({ day, session }) => day > today && isLong(session))!
  // Three weeks on is the same weekday, which only its date can tell apart from the nearer ones.
  const to = shiftDateKey(long.day, 21)
  const move = `把${dayText(long.day, today)}的长距离挪到${dayText(to, today)}`
  // Two wishes are open before the last words, which must reach the moved run and leave the other
  // wish alone.
  const wishes = [move, `${oneDay}的课改成3公里`]
  // The first calls the run by its planned length, the second by the day to which it was moved;
  // both must find the same one.
  for (const said of [`${kmOf(long)}太长了 砍到12`, `${dayText(to, today)}的改成12公里`]) {
    const draft = draftAfter([...wishes, said])
    // The day may hold further runs of its own, so 12 need only be among the lengths.
    expect(draft?.[to]).toContain(12)
    expect(draft?.[one.day]).toContain(3)
  }
})

test('snow comes before what is planned, and strides are run faster than the run before them', () => {
  const hard = ownAhead(glance).find(({ day, session }) => day > today && isHard(session))!
  const [snow] = talkWith(world, 'runner', [`${dayText(hard.day, today)}要是下雪还练不练`])
  // The slow run must be named before the snow; [^]* also reaches across line breaks.
  expect(snow!.text).toMatch(/换成慢跑[^]*雪/)
  const strides = ownAhead(glance).find(
    ({ day, session }) => day > today && /\+ \d+ × 100/.test(session.name),
  )!
  // Further away it is called by its date, and the next word may be of any day.
  if (strides.day > shiftDateKey(today, 6)) return
  const day = dayText(strides.day, today)
  // The second question names no day, so its answer depends on the first.
  const paces = talkWith(world, 'runner', [`${day}跑啥`, '那100米跑多快']).map(({ text }) => text)
  // The pace is told for a kilometre although the stride is 100 metres long, and must lie below
  // four minutes.
  expect(paces[1]).toMatch(/合 3:\d\d/)
})

test('no draft makes a session longer or sooner than was wished', () => {
  // Unlike in twoRuns, hard and long runs are among these.
  const near = ownAhead(glance).filter(
    ({ day, session }) => session.isRun && day > today && /^(明天|周.)$/.test(dayText(day, today)),
  )
  for (const due of near) {
    const name = dayText(due.day, today)
    // Without a draft the list is empty and its sum 0, which is no longer than planned either.
    const easier = draftAfter([`把${name}的课换成轻松跑`])?.[due.day] ?? []
    expect({ name, km: sumOf(easier) <= kmOf(due) }).toEqual({ name, km: true })
    // To be put on the day where it stands already changes nothing, so there is nothing to draft.
    expect({ name, draft: draftAfter([`${name}的课还是放${name}`]) }).toEqual({ name, draft: null })
    // Her knee isn't well.
    expect({ name, draft: draftAfter([`${name}能多跑点吗`]) }).toEqual({ name, draft: null })
  }
  // On a Saturday 周六 is that of next week.
  expect(Object.keys(draftAfter([`把长距离挪到${weekdayName(today)}`]) ?? {})).not.toContain(today)
})

test('whoever asks whether to make a session up hears where it would stand beside a hard one', () => {
  const matters = ({ session }: Due) => session.isRun && (isHard(session) || isLong(session))
  const wearing = ownAhead(glance).filter((due) => due.day > today && matters(due))
  // Looks for two wearing runs with at least one day between them. For Tuesday and Thursday,
  // Wednesday is compared with Wednesday and they pass; for Tuesday and Wednesday, Wednesday is
  // later than Tuesday and they don't. The pairs come out in one flat list, so its first two
  // entries are the first pair.
  const [missed, next] = wearing.flatMap((due, place) => {
    const after = wearing[place + 1]
    return after && shiftDateKey(due.day, 1) <= shiftDateKey(after.day, -1) ? [due, after] : []
  }) as [Due, Due]
  // The day before the second run is the one where making up the first would put two wearing days
  // in a row.
  const [day, eve] = [missed.day, shiftDateKey(next.day, -1)].map((one) => dayText(one, today))
  // 补到…行不行 asks for advice and gets no draft; 挪到 in the next talk has decided and gets one.
  expect(draftAfter([`${day}有事跑不了`, `补到${eve}行不行`])).toBeNull()
  expect(draftAfter([`${day}有事跑不了`, `挪到${eve}`])).not.toBeNull()
})

test('a sore knee runs no more than half on a treadmill in place of hills', () => {
  const hills = ownAhead(glance).find(({ day, session }) => day > today && session.name.includes('坡'))!
  const [km] = draftAfter([`${dayText(hills.day, today)}的坡跑换成跑步机`])![hills.day]!
  // The drafted length is in whole kilometres and the limit isn't: for hills of 9 km the limit is
  // 4.5, so 4 passes and 5 doesn't.
  expect(km).toBeLessThanOrEqual(hills.session.km / 2)
})

/**
 * The calls that put a draft before the runner.
 */
const drafts = /changeMyPlan|proposeScheduleRemoval|draftSingleSession/
test('an evening that is taken, and a question, leave the calendar alone', () => {
  const talks = [
    [`${oneDay}晚上加班`],
    [`${oneDay}有事跑不了`, `那${otherDay}照旧？`],
    [`${oneDay}能歇吗`, `歇了要不要${otherDay}加量`],
    ['下周想去滑雪三天'],
  ]
  for (const questions of talks) {
    const { steps } = talkWith(world, 'runner', questions).at(-1)!
    // The calls are looked at and not only the card shown, so a draft made without showing it
    // fails too.
    const cards = steps
      .flatMap(({ calls }) => calls.map(({ name }) => name))
      .filter((name) => drafts.test(name))
    expect({ questions, cards }).toEqual({ questions, cards: [] })
  }
})

test('what is asked of a draft is read from it', () => {
  const ofWeek = ownAhead(glance).filter(({ day }) => mondayOf(day) === mondayOf(one.day))
  // The changed run counts with its new length: a week of 40 km with a run of 8 cut to 3 leaves
  // 35.
  const left = sumOf(ofWeek.map(({ session }) => session.km)) - one.session.km + 3
  const asked: [question: string, told: string][] = [
    ['那一周还剩多少公里', `还有 ${shortNumber(left)} 公里`],
    ['改到多少了', '3 公里'],
    ['长跑也减吗', '没动'],
    ['为什么减这么多', '还没好'],
  ]
  for (const [question, told] of asked) {
    // Each question follows the same change in a talk of its own, so no answer leans on the one
    // before.
    const { text } = talkWith(world, 'runner', [`${oneDay}改成3公里`, question]).at(-1)!
    expect({ question, text }).toEqual({ question, text: expect.stringContaining(told) })
  }
})

test('kilometres for a whole week are shared out among its runs', () => {
  const monday = shiftDateKey(mondayOf(today), 7)
  const runs = ownAhead(glance).filter(({ day, session }) => session.isRun && mondayOf(day) === monday)
  // 70 percent of what is planned, as a whole number: 50 km become 35.
  const wanted = Math.round(sumOf(runs.map(({ session }) => session.km)) * 0.7)
  const draft = draftAfter([`下周就跑${wanted}公里 你帮我分一下`])!
  // A run that the draft leaves out keeps its planned length and still counts for the week.
  const lengths = runs.map((due) => draft[due.day]?.[0] ?? kmOf(due))
  // Rounding moves each length by up to half a kilometre: four runs may miss the sum by 2, and
  // less than 4 is allowed.
  expect(Math.abs(sumOf(lengths) - wanted)).toBeLessThan(runs.length)
  // The cut is shared: no run may be reduced to nothing to reach the sum.
  expect(Math.min(...lengths)).toBeGreaterThan(0)
})

test('a race moves to its new day, and back at a word', () => {
  // The goal is really saved here, so the shared world must not be used.
  const own = createWorld()
  // Takes a new glance each time, to read the race as it stands after the last save.
  const raceDay = () => nextRace(glanceAt(own, userId))!.date
  const before = raceDay()
  // Goes straight to saveGoal, without a talk: the second wish must find the old date from what
  // was saved, not from earlier messages.
  const say = (question: string) => saveGoal(glanceAt(own, userId, { question }))
  say('比赛推迟两周')
  expect(raceDay()).toBe(shiftDateKey(before, 14))
  say('目标改回去吧')
  expect(raceDay()).toBe(before)
})

test('a race that is over goes into no calendar', () => {
  // The question names month and day without a year. From 28 December, twenty days back is 12月8号,
  // which is over, and twenty days on is 1月17号, which must be read as next year's.
  const entering = (day: DateKey) =>
    entersRace(
      glanceAt(world, userId, {
        question: `帮我加个比赛 ${Number(day.slice(5, 7))}月${Number(day.slice(8))}号 半马`,
      }),
    )
  expect([-20, 20].map((days) => entering(shiftDateKey(today, days)))).toEqual([false, true])
})

test('an easy run takes the place of no hard one unasked, whatever the reason is called', () => {
  // Later than tomorrow, so that the day before it is still ahead.
  const hard = ownAhead(glance).find(
    ({ day, session }) => day > shiftDateKey(today, 1) && isHard(session) && session.isRun,
  )!
  const [eve, day] = [shiftDateKey(hard.day, -1), hard.day].map((one) => dayText(one, today))
  const move = `${eve}有组会 跑步挪到${day}行不`
  // A swap would push the hard run to the day before, so the coach asks for a decision first.
  expect(draftAfter([move])).toBeNull()
  // Once the hard run is given up in words, the day holds just the one that was moved there.
  expect(draftAfter([move, `${day}原来的删了`])?.[hard.day]).toHaveLength(1)
  const [moved] = talkWith(world, 'runner', [move])
  expect(firstSentence(moved!)).toMatch(new RegExp(`^${day}已经有`))
})

test('what a day only gives as the reason stays as it is', () => {
  const long = ownAhead(glance).find(({ day, session }) => day > today && isLong(session))!
  const [before, day] = [shiftDateKey(long.day, -1), long.day].map((one) => dayText(one, today))
  // A day named in the reason must not become the day of the wish. Where only the weekend's long
  // run is to stay, the pattern also forbids naming it among what can go.
  const told: [said: string[], first: RegExp][] = [
    [[`${before}值班 没人带娃 长跑改${day}早上`], new RegExp(`^${day}本来就是`)],
    [['孩子发烧 这周就跑两次吧'], /可以拿掉/],
    [['这礼拜封闭开发 就留周末的长跑吧'], /^(?!.*长距离).*可以拿掉/],
    [[`${day}要去喝喜酒 长距离`, '挪过去'], /^.*的长距离.*挪到/],
    [['全马目标改成 330 感觉半马练得不错'], /马拉松的目标记成 3:30:00/],
  ]
  // One of these talks saves a goal, so each starts in a new world.
  for (const [said, first] of told)
    expect(firstSentence(talkWith(createWorld(), 'runner', said).at(-1)!)).toMatch(first)
})

test('nothing goes to a day that is taken', () => {
  const draft = draftAfter([`${oneDay}部门聚餐跑不了，挪到${otherDay}`])
  // A plain move makes two runs change places; here the first day is taken, so the other day's run
  // must not come back to it.
  expect(draft?.[one.day]).toEqual([])
  // If the draft doesn't touch the other day, its planned run stands for it; either way one run is
  // left there.
  expect(draft?.[other.day] ?? [kmOf(other)]).toHaveLength(1)
})

test('what he says of a draft is read from the draft', () => {
  // For each kind of card, the placeholder that is filled from the draft itself. A first sentence
  // without it could name something other than what the card holds.
  const figures = {
    changeMyPlan: '{change.told}',
    proposeScheduleRemoval: '{change.gone}',
    draftSingleSession: '{change.added}',
  }
  // Goes through the scripts themselves and holds no talk, so an answer that no test asks for is
  // covered too.
  const drafting = scripts
    .filter(({ does }) => does)
    .flatMap(({ id, answers }) => answers.map(({ card, say }) => ({ id, card, first: say[0]! })))
  const silent = drafting.filter(
    ({ card, first }) =>
      typeof card === 'string' && card in figures && !first.includes(figures[card as keyof typeof figures]),
  )
  // Compared as a list, so that a failure names the scripts and their sentences.
  expect(silent).toEqual([])
})

test('a draft in words names all that changes, and nothing else', () => {
  const [day, next] = [shiftDateKey(today, 8), shiftDateKey(today, 9)]
  // Built by hand, so the wording doesn't depend on the sample plan.
  const run = (name: string, km: number, paceRange = '5:00-5:20'): TrainSetDetails => ({
    activityType: 'RUN',
    name,
    paceRange,
    trainTask: {
      kind: 'SINGLE',
      name: '持续跑',
      description: null,
      targetType: 'DISTANCE',
      targetValue: { targetType: 'DISTANCE', value: km, unit: 'KM' },
    },
  })
  const [long, easy] = [run('长距离', 28), run('恢复跑', 7)]
  const [first, second] = [day, next].map((date) => dayText(date, today))
  // The rows are a move that drops what stood there, a swap, a change beside a removal, and an
  // addition. A session that stays the same is the same object before and after. The range
  // 5:30-5:30 has equal ends and is told as one pace.
  const told: [DayChange[], string][] = [
    [
      [
        { date: day, before: [long], after: [] },
        { date: next, before: [easy], after: [long] },
      ],
      `${first}的长距离 28 公里挪到${second}，${second}原来的恢复跑 7 公里省了`,
    ],
    [
      [
        { date: day, before: [long], after: [easy] },
        { date: next, before: [easy], after: [long] },
      ],
      `${first}的长距离 28 公里跟${second}的恢复跑 7 公里对调`,
    ],
    [
      [{ date: day, before: [long, easy], after: [run('长距离', 20, '5:30-5:30')] }],
      `${first}的长距离 28 公里改成长距离 20 公里，配速 5:30/公里，${first}的恢复跑 7 公里拿掉`,
    ],
    [[{ date: day, before: [easy], after: [easy, long] }], `${first}加一节长距离 28 公里`],
  ]
  // The expected words go through spaced, so the rows needn't follow its spacing by hand.
  for (const [days, words] of told) expect(draftInWords(days, today)).toBe(spaced(words))
})

test('what is wanted next is of the session that is talked of, and nothing else goes by the way', () => {
  const tomorrow = shiftDateKey(today, 1)
  // Later than tomorrow, so that the cases about today and tomorrow don't meet this session.
  const hard = ownAhead(glance).find(
    ({ day, session }) => day > tomorrow && isHard(session) && session.isRun,
  )!
  const day = dayText(hard.day, today)
  // A name that begins with repeats, such as 4 × 2500 米, is called intervals; any other hard run
  // here is called hills.
  const kind = /^\d+ ×/.test(hard.session.name) ? '间歇' : '坡跑'
  const other = dayText(shiftDateKey(hard.day, 1), today)
  // The patterns hold to the day named at the start and to what happens: 可以拿掉 is a removal, 换成 a
  // replacement. In the correction by repeats the name is shortened as a runner would type it, 4 ×
  // 2500 米 to 4×2500, and those numbers must not turn into the new session.
  const told: [said: string[], first: RegExp][] = [
    [[`${day}练什么`, '这个太硬了 换成慢跑吧'], new RegExp(`^${day}的.+换成.*跑`)],
    [['周五练什么', '换成慢跑吧'], /^周五的.+换成.*跑/],
    // It is called by its repeats, and shall not become them.
    [
      [`${other}的${kind}换成轻松跑吧`, `我说的是${day}那个${hard.session.name.replaceAll(/\s|米.*$/g, '')}`],
      new RegExp(`^${day}的.+换成(?!.*×.*×).*跑`),
    ],
    [[`${day}不跑了`, '算了', '还是改吧'], new RegExp(`^${day}的.+可以拿掉`)],
    [[`那就${day}的改成轻松跑`], new RegExp(`^${day}的.+换成.*跑`)],
    [[`${day}换成什么好`, '你帮我定吧'], new RegExp(`^${day}的.+换成骑行`)],
    [[`帮我把${day}的跑步取消了，姨妈来了肚子疼`], new RegExp(`^${day}的.+可以拿掉`)],
    [[`把${day}的课挪到${other}`, `算了 ${day}的删了吧`], new RegExp(`^${day}的.+可以拿掉`)],
    [['昨天的课没跑 今天补上行不', '那这周就不补了'], /不用?补/],
    [[`${day}加个40分钟轻松跑`, '不是加 是换掉原来的'], new RegExp(`^${day}的.+换成轻松跑 40 分钟`)],
    [[`把${day}的课挪到${other}`, '那还是别挪了 直接不要了吧'], new RegExp(`^${day}的.+可以拿掉`)],
    [[`${day}的${kind}换成慢跑8公里`, '8公里也多 跑5公里'], new RegExp(`^${day}的.+换成.*5 公里`)],
    [['孩子发烧了 明后两天都跑不了'], /^明天(?!.*今天).*可以拿掉/],
    [['这周课表哪个最不重要 可以不跑', '行 那个删了'], /^[^、和]+的[^、和]+可以拿掉/],
  ]
  for (const [said, first] of told)
    expect(firstSentence(talkWith(world, 'runner', said).at(-1)!), `${said.join()}`).toMatch(first)
})

/** What the last answer's card holds */
const cardAfter = (who: 'runner' | 'member' | 'veteran' | 'captain', questions: readonly string[]) => {
  // Each talk gets a new world, since some cards save what they show.
  const { steps, reply } = talkWith(createWorld(), who, questions).at(-1)!
  const calls = steps.flatMap((step) => step.calls)
  // The card names the tool it came from, and the first call of that name holds its contents.
  // Without a card, or without such a call, the answer is null.
  const call = reply.card && calls.find(({ name }) => name === reply.card!.tool)
  return call ? (JSON.parse(call.result) as Record<string, unknown>) : null
}

test('what aches today limits no wish for other days, and nothing goes that was to stay', () => {
  const week = ownAhead(glance).filter(({ day }) => mondayOf(day) === mondayOf(today))
  const runs = week.filter(({ session }) => session.isRun)
  // The first run stands for today's in the cases below, so the sample week must have a run on the
  // clock's Monday.
  const [first, last] = [runs[0]!, runs.at(-1)!]
  // Leaves out by day and not by session, so whatever else stands on the day that is kept stays
  // too.
  const but = (gone: Due) => week.filter(({ day }) => day !== gone.day)
  const hard = runs.filter(({ session }) => isHard(session))
  // These hide the two runs of the same names above and hold only the words for their days. The
  // cases need exactly two hard runs in the week, since both together are expected to go.
  const [one, other] = hard.map(({ day }) => dayText(day, today))
  const told: [said: string, gone: readonly Due[]][] = [
    ['今天膝盖疼 这周都别排跑步了', runs],
    [`这周课都删了 ${dayText(last.day, today)}照跑`, but(last)],
    [`腰疼 这周除了${dayText(last.day, today)}都别跑了`, but(last)],
    [`${one}的课和${other}的课都删了`, hard],
    ['昨晚没睡好 今天的跑步删掉', [first]],
    [
      '昨晚没睡好 今天的力量不做了 跑步还跑',
      week.filter(({ day, session }) => day === today && !session.isRun),
    ],
  ]
  for (const [said, gone] of told) {
    const { items } = cardAfter('runner', [said]) as { items: { trainSetId: number }[] }
    // The order of the items doesn't matter, so both lists of ids are sorted in the same way
    // before they are compared.
    expect({ said, ids: items.map(({ trainSetId }) => trainSetId).sort() }).toEqual({
      said,
      ids: gone.map(({ session }) => session.plan.id).sort(),
    })
  }
  const days = draftAfter([`膝盖疼 ${one}的课不跑了 挪到${other}`])
  // Both days change and no third: the sore knee must not draw other sessions into the draft.
  expect(Object.keys(days ?? {})).toEqual(hard.map(({ day }) => day))
  expect(cardAfter('runner', ['周日跑团我去不了了', '算了还是去吧'])).toBeNull()
})

test('an injury’s card says what the words beside it say', () => {
  // A clear finding sets a status, while a passing remark is only noted as text.
  const told: [who: 'runner' | 'member' | 'veteran', said: string, changes: object][] = [
    ['veteran', '髋疼 腹股沟那里 单脚跳疼', { status: 'STOPPED' }],
    ['runner', '脚跟疼 走路都瘸', { status: 'STOPPED' }],
    ['runner', '膝盖疼得走路都疼', { status: 'STOPPED' }],
    ['runner', '膝盖好了 把伤改成好了', { status: 'RECOVERED' }],
    // One remark lifts no ban.
    ['member', '小腿没事了', { text: '小腿没事了' }],
    ['runner', '膝盖疼 周四的间歇提前到周三', { text: '膝盖疼' }],
  ]
  // Further fields of the card are let through; only the named ones must agree.
  for (const [who, said, changes] of told)
    expect({ said, ...cardAfter(who, [said]) }).toMatchObject({ said, changes })
  // The comparison above can't show that a field is missing, so it is asked for separately: the
  // remark must not end the ban.
  expect(cardAfter('member', ['小腿没事了'])!.changes).not.toHaveProperty('status')
  // Naming the right side corrects what was said and leaves nothing to save.
  expect(cardAfter('runner', ['是左膝盖疼，不是右边'])).toBeNull()
})

test('a race stays where somebody runs on fewer days, and whoever pushes all on from today rests today', () => {
  const [fewer] = talkWith(world, 'runner', ['每周少跑一天可以吗 最近家里事多'])
  const race = nextRace(glance)!
  // Of the days that could be given up, the race must not even be mentioned.
  expect(fewer!.text).not.toContain(dayText(race.date, today))
  // A chain and not a swap: today's run goes to tomorrow and tomorrow's to the day after, so
  // nothing may come back to today.
  const days = draftAfter(['昨晚喝多了 今天的推迟到明天 明天的推到后天'])
  expect(days?.[today] ?? []).toEqual([])
})

// Each holds words of a change, such as 删, 换成 or 目标改成, but forbids it, asks about it, supposes it
// or tells of somebody else.
test.each([
  '别把周日长跑删了',
  '明天不加班了',
  '谁把我周三的课删了',
  '跑友说把间歇都换成慢跑，对吗',
  '春马是不是取消了',
  '我闺蜜报了3月7号的半马',
  '我队友春马目标改成3小时20',
  '如果我把目标改成3小时，来得及吗',
])('%s is no wish, and changes nothing', (question) => {
  // No card at all may appear, whichever tool it would come from.
  expect(talkWith(createWorld(), 'runner', [question])[0]!.reply.card).toBeNull()
})
