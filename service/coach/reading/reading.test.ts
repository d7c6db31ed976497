/*
 * Holds the readers of a runner's question to tables of real wordings: the periods it names, the
 * figure or change it asks for, what it takes over from the question before, and how a sore place
 * is getting on. In most tests readEach sends each key through plain and then through one reader,
 * and the whole result is compared with the table, so one failure shows all the rows that went
 * wrong. Whatever is dated counts from the fixed TODAY, never from the clock.
 */
import { expect, test } from 'vitest'
import { courseOf, isIll } from './body.ts'
import { changeAsked } from './change.ts'
import { figureAsked, figureIn } from './figure.ts'
import { figureGoingOn } from './figure-follow-up.ts'
import { inFull } from './follow-up.ts'
import { periodsIn } from '../../figures/periods.ts'
import { verdictSaid } from './verdict-said.ts'
import { plain } from './plain.ts'
import { coachIsReady } from '../../../tests/support/coach.ts'

// Stands outside the tests, so it has been called before the body of any of them runs.
coachIsReady()

/** A Thursday */
const TODAY = '2026-12-24'

/** Each question with what it is read as */
const readEach = (table: Record<string, unknown>, read: (question: string) => unknown) =>
  Object.fromEntries(Object.keys(table).map((question) => [question, read(plain(question))]))

test('the times that a question names, in dialect too, looking back or ahead', () => {
  // A period of one day is written as that day alone, several are joined by a space, and a
  // question that names no time gives an empty string.
  const spans = (toward: 'past' | 'future') => (question: string) =>
    periodsIn(question, TODAY, toward)
      .map(({ from, to }) => (from === to ? from : `${from}/${to}`))
      .join(' ')
  // Looking back from Thursday the 24th, 周三 is yesterday but 周五 is the 18th, since this week's
  // Friday is still to come. 一周 in 一周跑几次合适 is a rate and 2000 in 2000公里 a distance, so neither may
  // turn into a period.
  const past = {
    '2019 年跑了多少': '2019-01-01/2019-12-31',
    九月跑了几公里: '2026-09-01/2026-09-30',
    去年国庆跑了吗: '2025-10-01/2025-10-07',
    春节那几天跑了多少: '2026-02-17/2026-02-23',
    上上周跑了几次: '2026-12-07/2026-12-13',
    昨儿跑了多远: '2026-12-23',
    '10.3号跑了多少': '2026-10-03',
    周日那次怎么样: '2026-12-20',
    最近半年平均一周跑多少: '2026-06-25/2026-12-24',
    '周三、周五分别跑了多少': '2026-12-23 2026-12-18',
    一周跑几次合适: '',
    国庆之后跑了多少: '2026-10-08/2026-12-24',
    '10月1号到7号跑了几次': '2026-10-01/2026-10-07',
    能凑够2000公里吗: '',
  }
  expect(readEach(past, spans('past'))).toEqual(past)
  // The same 周日 that was the 20th above is the 27th here. plain turns 下周三四 into 下周三下周四 first,
  // which gives two days. 两周后 lands on 7 January, and 那周 widens it to the week from Monday the
  // 4th.
  const future = {
    周日练什么: '2026-12-27',
    下周三四要出差: '2026-12-30 2026-12-31',
    '下周出差，周二到周四都跑不了': '2026-12-29/2026-12-31',
    元旦有课吗: '2027-01-01',
    '3号有课吗': '2027-01-03',
    大后天呢: '2026-12-27',
    初一到初五回老家: '2027-02-06/2027-02-10',
    腊月二十八还跑吗: '2027-02-04',
    '两周后要搬家 那周轻一点': '2027-01-04/2027-01-10',
  }
  expect(readEach(future, spans('future'))).toEqual(future)
})

test('which of the runner’s figures a question is after, and that advice is none', () => {
  const figures = {
    上个月跑了多少公里: 'sum km',
    昨天平均心率多少: 'sum heart',
    去年骑车骑了多久: 'sum time RIDE',
    这个月练了几次力量: 'count km STRENGTH',
    今年跑过几次30公里以上的: 'count km',
    那个75公里两次哪次快: 'faster km',
    上周日的长距离比再上一次快吗: 'former pace long',
    哪个月跑得最多: 'top km',
    最近一次间歇是哪天: 'last km reps',
    这个月比上个月多跑了多少: 'compare km',
    我半马PB多少: 'best km race',
    '这周比上周少跑了多少 感觉没怎么动': 'compare km',
    周三那几个1000米每个多少秒: 'sets km reps',
    同样的心率我比去年快了没: 'alike heart',
    前年冬季马拉松跑了多少: 'race km race',
    我是从哪年开始跑步的: 'first km',
    爬坡最多那次是哪次: 'most climb',
    跟十月比我间歇快了吗: 'compare pace reps',
    一月份那个半马去年跑了多久: 'race time race',
    全马跑过几个了: 'count km race',
    那场比赛我排第几: 'weather km race',
    这几年是不是越跑越少: 'trend km',
    上周练了几小时: 'sum time',
    一周跑多少合适: null,
    半马配速应该多少: null,
    '昨天跑了 8 公里，用了 40 分钟': null,
    下周跑多少公里: null,
  }
  expect(
    readEach(figures, (question) => {
      // Running is the usual case and is left out of the string, so a sport shows only where it is
      // another one. A null passes through as it is and matches the rows that ask for advice.
      const asked = figureAsked(question, TODAY)
      return (
        asked &&
        [asked.turn, asked.measure, asked.sport, asked.kind]
          .filter((word) => word && word !== 'RUN')
          .join(' ')
      )
    }),
  ).toEqual(figures)
})

test('what follows a figure changes only the parts that it names, or speaks of the run that was told', () => {
  const asked = figureIn('今年最长一次跑了多远', TODAY)!
  const answer = '今年最长的一次是 2 月 22 日的冬季马拉松，42.4 公里。'
  const read = (next: string) => {
    const found = figureGoingOn(next, { asked, whole: asked, former: null, answer }, TODAY)
    return (
      found && [found.turn, found.measure, ...found.periods.map(({ from, to }) => `${from}/${to}`)].join(' ')
    )
  }
  // The day comes from the answer's 2 月 22 日, the year from 今年 in the question. Which of the two a
  // row ends up with shows whether the follow-up was taken to speak of that run or of the whole
  // span.
  const [day, year] = ['2026-02-22/2026-02-22', '2026-01-01/2026-12-31']
  const following = {
    心率呢: `sum heart ${day}`,
    哪天: `when km ${day}`,
    那年跑了多少: `sum km ${year}`,
    去年呢: 'most km 2025-01-01/2025-12-31',
    骑车呢: `most km ${year}`,
    '才这么点？去年呢': 'most km 2025-01-01/2025-12-31',
    再前一次呢: 'last km 2000-01-01/2026-02-21',
    受伤之前一个月多少: 'each km',
    下次再长两公里行不行: null,
    哪个月最多: `top km ${year}`,
    怎么才能更快: null,
    那次心率多高: `sum heart ${day}`,
    明天练什么: null,
  }
  expect(readEach(following, read)).toEqual(following)
})

test('the next of an order, a part that is taken out of it, and two times beside one another', () => {
  const read = (first: string, next: string) => {
    const asked = figureIn(plain(first), TODAY)!
    const found = figureGoingOn(plain(next), { asked, whole: asked, former: null, answer: '' }, TODAY)!
    return { ...found, periods: found.periods.map(({ name }) => name).join(' ') }
  }
  expect(read('哪个月跑得最多', '第二多呢')).toMatchObject({ turn: 'top', unit: 'month', rank: 2 })
  expect(read('平均一个月跑多少公里', '只算下半年呢')).toMatchObject({
    turn: 'each',
    unit: 'month',
    periods: '下半年',
  })
  // The distance is never said again in the follow-up: 21.0975 is carried over from 半马, while 去年
  // is set beside the PB as a second period.
  expect(read('半马PB多少', '比去年最好的快多少')).toMatchObject({
    turn: 'best',
    km: 21.0975,
    periods: 'PB 去年',
  })
  expect(read('今年力量练了几回', '太少了吧 那去年呢')).toMatchObject({
    turn: 'count',
    sport: 'STRENGTH',
    periods: '去年',
  })
  // Only the length is taken from 30天; that it counts back from today comes from the question
  // before.
  expect(read('过去7天跑了多少', '30天呢').periods).toBe('最近30天')
  expect(read('这周跑了多少', '加上明天16公里呢')).toMatchObject({ turn: 'plus', periods: '这周' })
})

// The null rows share their words with the wishes: 换成 changes a long run but not breakfast, 改成 a
// goal but not a nickname, and 目标改成破三 is no wish once 会不会太激进了 follows it.
test('what is wanted changed, and only if it is planned', () => {
  const wishes = {
    把周三的课挪到周四: 'move',
    周三和周五换一下: 'swap',
    明儿的课不想跑了: 'free',
    下周三四出差: 'free',
    下周只能周二和周四跑: 'only',
    下周量减一点: 'less',
    这周加点量: 'more',
    周日长距离换成骑车: 'replace',
    周五加一节慢跑: 'add',
    帮我排一周: 'make',
    目标改成破三: 'goal',
    比赛改到四月了: 'race',
    '算了，还是原来的': 'keep',
    以后长距离都放周六: 'move',
    周一的力量不做了: 'free',
    '后天要出差三天 酒店只有跑步机': 'replace',
    '周四请假在家 想多跑点': 'more',
    '30号31号两天都加班到10点': 'open',
    '4 月 18 号报了杭州半马，帮我加上': 'enter',
    '目标改成破三，会不会太激进了': null,
    昨天加班到两点今天还练不练: null,
    帮我把早饭换成燕麦: null,
    昵称改成小李: null,
    鞋要不要换: null,
    这周比上周多跑了多少: null,
    怎么减肥: null,
    间歇怎么跑: null,
  }
  expect(readEach(wishes, changeAsked)).toEqual(wishes)
})

// The cut is made at the last place where the first sign of the correction occurs: 最 is at index 7
// of nine signs, so 最爽 gives way to 最快. 姿势不对 has no gap before 不对, so it is left whole.
test.each([
  ['上个月哪次跑得最爽 不对 最快', '上个月哪次跑得最快'],
  ['把周三 不对 周四的课挪到周五', '把周四的课挪到周五'],
  ['姿势不对 膝盖疼', '姿势不对 膝盖疼'],
])('%s: what is put right in the same breath stands in its place', (said, meant) => {
  expect(plain(said)).toBe(meant)
})

// A wrong "better" is the costly mistake here, so 好了 inside a question, a condition or 跑完就好了 must
// not count as one.
test('nothing but a plain word makes a sore place better', () => {
  const courses = {
    右膝好了: 'better',
    跟腱已经完全好了: 'healed',
    膝盖好多了: 'better',
    膝盖好点了: 'eases',
    '膝盖今天基本不疼了 记一下': 'eases',
    '跑完就好了 第二天又疼': 'returns',
    '歇两天就不疼了，一跑又来': 'returns',
    跑热了就没事了: 'returns',
    左脚跟腱早上紧: 'hurts',
    膝盖还没好: null,
    膝盖已经好了一半了: 'eases',
    膝盖恢复得差不多了: null,
    膝盖是不是好了: null,
    膝盖好了从多长开始: null,
    膝盖好了以后跑多少: null,
    跑完浑身舒服: null,
    '右膝不疼 就是沉': null,
  }
  expect(readEach(courses, courseOf)).toEqual(courses)
  const ill = { 有点低烧: true, 嗓子痛: true, 感冒刚好: false, 怕感冒: false }
  expect(readEach(ill, isIll)).toEqual(ill)
})

test('a question that goes on from the one before it is read with it', () => {
  const after =
    (question: string, answer = '') =>
    (next: string) =>
      inFull(next, { question, answer }, TODAY)
  // A new period takes the place of the old one, a sport goes in front, and a further question
  // goes behind. 再往前一年 counts on from 去年, 2025, and so gives 2024.
  const goingOn = {
    那前年呢: '前年跑了多少公里',
    骑车呢: '骑车 去年跑了多少公里',
    再往前一年呢: '2024年跑了多少公里',
    什么时候最多: '去年跑了多少公里 什么时候最多',
    前年嘞: '前年跑了多少公里',
  }
  expect(readEach(goingOn, after('去年跑了多少公里'))).toEqual(goingOn)
  const corrected = { 还是周六吧: '把周四的课挪到周六', 太长了: '把周四的课挪到周五 太长了' }
  expect(readEach(corrected, after('把周四的课挪到周五'))).toEqual(corrected)
  // 那会儿 finds its time in the answer, not in the question, and keeps only the month of 12 月 4 日.
  expect(after('我什么时候最快', '2022 年 12 月 4 日的半马最快。')('那会儿一周跑多少')).toBe(
    '2022年12月一周跑多少',
  )
})

test('what is only exclaimed after a figure asks whether it is much; how and why ask for more', () => {
  const said = {
    有点少吧: '算少吗',
    好慢啊: '算慢吗',
    才这么点: '算少吗',
    退步了啊: '退步了吗',
    怎么练高: null,
    怎么这么少: null,
    多了吗: null,
  }
  // These go to verdictSaid as typed, without plain. 多了吗 stays null because a bare level needs 吧
  // or 啊 after 了, and 才这么点 gets its 少 from the fixed wordings, having no level of its own.
  expect(Object.fromEntries(Object.keys(said).map((text) => [text, verdictSaid(text)]))).toEqual(said)
})
