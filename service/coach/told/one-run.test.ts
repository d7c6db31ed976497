import { beforeEach, expect, test, vi } from 'vitest'
import { coachIsReady, firstSentence, talkWith } from '../../../tests/support/coach.ts'
import { createWorld } from '../../index.ts'
import type { SampleName } from '../../people.ts'

coachIsReady()

/** A Monday: what stands in the next days depends on it. */
const setClock = () => void vi.setSystemTime('2026-12-28T12:00:00+08:00')
setClock()
beforeEach(setClock)

const world = createWorld()

/** What he begins with, question after question of one talk */
const firstSentences = (name: SampleName, questions: readonly string[]) =>
  talkWith(world, name, questions).map(firstSentence)

test('the run that is talked of stays known, and each question about it is answered first', () => {
  const talk = [
    ['最近那场比赛跑得怎么样', /后半程|后程|跑了/],
    ['后面掉速了没', /^没?掉/],
    ['为啥', /因为|后半程|开头|最长|没掉|天热|记录里/],
    ['正常吗', /正常|掉得多/],
    ['心率呢', /平均心率 \d+/],
    ['中间走了没', /^没走|^走了/],
    ['那前一晚睡了多久', /睡/],
  ] as const
  const said = firstSentences(
    'veteran',
    talk.map(([question]) => question),
  )
  expect(said).toEqual(talk.map(([, expected]) => expect.stringMatching(expected)))
})

test('what follows a figure, a forecast or a pause speaks of the same thing and the same runner', () => {
  const talks: [name: SampleName, ...talk: [question: string, expected: RegExp][]][] = [
    // A race is found though another day was named, and why it faded is told before what to do.
    [
      'runner',
      ['上周日的半马最后五公里掉速了吗', /^掉了/],
      ['为啥后面会掉啊', /^前面跑快了/],
      ['那下次咋跑才不掉', /每公里.*慢 5 秒/],
    ],
    ['runner', ['我轻松跑心率是不是偏高啊', /^(不高|偏高)，.+上限是 \d+/]],
    ['runner', ['离春天那个全马还有几周 来得及吗', /^(春季马拉松在|来得及，).+周/]],
    ['runner', ['帮我记一下 昨天骑车40分钟 心率大概120', /心率 120/], ['这个算进负荷吗', /^不算/]],
    [
      'veteran',
      ['越野赛爬升多少', /爬升/],
      ['跑完这种一般多久能缓过来', /^四周左右/],
      ['那四周后的半马还能冲一下不', /^(能|别冲了)/],
      ['那要不要干脆不参加了', /^不用/],
    ],
    // A year's sum is no trend, and an autumn no usual month.
    ['veteran', ['这几年是不是越跑越少', /^(是|没有)，.+平均一年/]],
    ['veteran', ['我现在半马能跑多少', /半马/], ['比最好那次慢多少', /半马最好的是 1:\d\d/]],
    [
      'veteran',
      ['我最长一次跑了多远', /最长的一次/],
      ['哪天来着', /月.+日/],
      ['那去年呢', /^去年最长的一次/],
    ],
    // What is asked for is counted, ranked or timed, and a word like it in the question changes nothing.
    ['veteran', ['比赛最多的一年跑了几场', /^\d{4} 年比赛最多，\d+ 场/]],
    ['veteran', ['我哪年没怎么跑', /跑得最少/]],
    ['veteran', ['40岁以后全马最好成绩', /^20\d\d 年.+到现在全马最快/]],
    ['veteran', ['上个月有没有破900', /^还没有，上个月 [\d.]+ 公里/]],
    ['veteran', ['这十年跑了几个全马几个半马', /全马 \d+ 场，半马 \d+ 场/]],
    ['runner', ['春马那次30公里用了多长时间', /^30 公里大约用了 2:\d\d:\d\d/]],
    ['runner', ['轻松跑平时配速多少心率多少', /\d:\d\d\/公里.+心率 \d+/]],
    ['runner', ['我目前5k pb', /^5 公里最快/]],
    ['member', ['我上次跑了多久', /^最近一次跑步是.+跑了/]],
    ['newcomer', ['有我的数据吗', /^还没有/]],
    // A time that was reached, a distance or a limit stays what is talked of.
    ['veteran', ['我离全马破三还差几分钟', /^不差了/], ['第一次破是哪年', /^第一次全马进 3:00:00/]],
    ['runner', ['离全马破310还差多远', /差/], ['那半马破85呢', /差.+1:2\d:\d\d/]],
    ['runner', ['去年的今天我跑了多少', /去年|^20\d\d 年/], ['前年呢', /^20\d\d 年 \d+ 月 \d+ 日/]],
    // Beside that year, and not beside the best of all years.
    ['veteran', ['5公里比去年快了没', /最快.+去年最快/]],
    ['veteran', ['我五公里这几年是快了还是慢了', /^[快慢]了.+年最快/]],
    ['runner', ['上上周跑了几次', /次/], ['那算多还是少', /^不算多，.*平时/]],
    // Whatever is compared is named, and this year is none of those before it.
    ['veteran', ['跟前几年比我是不是变慢了', /这一年 [\d:]+，前几年 [\d:]+/]],
    ['veteran', ['跟去年比今年跑得多吗', /^(对，|没有，|差不多：)?今年/]],
    ['veteran', ['我半马能跑多少', /半马/], ['跟我PB差多少', /^[慢快] .+半马最好 1:\d\d:\d\d/]],
    ['runner', ['我想全马破3小时10 按啥配速跑', /4:30/], ['半程大概几点几分过', /^半程 1:35:00 过/]],
    ['runner', ['程远山上周跑了多少', /公里/], ['比我多多少', /^差 [\d.]+ 公里/]],
    ['runner', ['课表上最长那次是哪天', /公里/], ['我跑过这么长吗', /^跑过，有记录以来 \d 次/]],
    // More than a sore knee bears is said to be so, of a whole week and of one pace.
    ['runner', ['下周计划多少公里', /公里/], ['是不是太多了', /^太多，右膝没好，下周最多跑一半/]],
    ['runner', ['周三的间歇配速多少', /\/公里/], ['会不会太快', /^快的先不上/]],
    ['runner', ['下周二到下周四都跑不了', /拿掉/], ['那回来第一天跑啥', /坡/]],
    // Two years have a month, two results a gap, a week its plan, and the drive home its day.
    ['runner', ['今年比去年多跑多少', /去年/], ['哪个月最多', /月跑得最多/]],
    ['veteran', ['半马PB多少', /半马最快/], ['第二好呢', /第二快/], ['差几秒', /^差.+：1:\d\d:\d\d ?和/]],
    ['runner', ['上周一共多少公里', /公里/], ['比计划多吗', /^(差不多|[多少]了.+)：计划/]],
    ['runner', ['上次长距离跑了多少', /长距离/], ['坐车那段是哪天的', /的长距离，最后 [\d.]+ 公里/]],
    // What is beside another time says by how much, and why; what a month is among others, yes or no.
    ['veteran', ['现在的阈值跟三年前比', /^[快慢]了.+阈值配速现在/], ['快了几秒', /^[快慢]了 ?\d+ ?秒。$/]],
    ['veteran', ['为什么今年比前年慢了 是年纪还是练少了', /^(多半是|其实没慢|不是练少了)/]],
    ['veteran', ['去年3月是去年跑得最少的一个月吗', /^(是|不是)，/]],
    ['veteran', ['越野完这三周跑了多少', /^这三周/]],
    ['runner', ['心率140跑出来的配速比半年前快了吗', /^(快了|慢了|没变|半年前)/]],
    ['runner', ['早上跑和晚上跑哪个心率低', /低：/]],
    // Nights are slept, and a race has its shoes.
    ['runner', ['上个月平均每天睡几个小时', /睡/]],
    ['runner', ['半马最好成绩是多少', /最快/], ['穿的什么鞋', /穿的/]],
    ['runner', ['右膝这次比上次严重吗', /^没得比/]],
    // The jogs between the repetitions have no say.
    ['runner', ['上次间歇每组多少', /组/], ['比上次快没', /平均 \d:\d\d\/公里，前后差/]],
    ['runner', ['飞马该换了不', /^飞马/], ['另外那双呢', /^碳板/]],
    ['member', ['我多久没跑了', /天/], ['体能掉了没', /^几乎没掉|^没掉/], ['那还得歇几天', /右小腿/]],
    // A verdict is that of the result, the weight or the ratio that was told, and of no other matter.
    [
      'runner',
      ['我10公里pb是多少', /最快/],
      ['算快吗', /^(算快的|不算快)，/],
      ['还能提高吗', /^能，.*10 公里/],
    ],
    [
      'runner',
      ['我现在体重多少', /公斤/],
      ['胖吗', /^不胖/],
      ['瘦一点会不会跑更快', /^不用减|没有多的可以掉/],
    ],
    [
      'runner',
      ['我阈值配速多少', /阈值配速/],
      ['是不是有点虚高', /按最近最好的成绩/],
      ['那间歇跑多快', /^间歇跑 \d:\d\d/],
    ],
    [
      'runner',
      ['我静息心率多少', /静息心率/],
      ['正常吗', /^(正常|偏.)，.*静息心率/],
      ['为啥高了', /静息|你平常|多半/],
    ],
    ['veteran', ['我去年跑了多少', /^去年/], ['好少啊', /^去年.*比之前|^去年.*平时|^去年.*差不多/]],
    ['member', ['我上一场比赛啥时候', /赛/], ['跑得好吗', /业余/]],
    ['runner', ['上个月跑了几次长距离', /^上个月/], ['配速呢', /^上个月平均 \d:\d\d/]],
    ['runner', ['高明半马多少', /高明/], ['比我慢多少', /^差 \d+:\d\d/]],
    // The run that was told stays known when something else was talked of since.
    [
      'runner',
      ['我半马最快多少', /半马最快/],
      ['现在还能跑到吗', /半马/],
      ['那时候心率多少', /半程马拉松平均心率 \d+/],
    ],
    // What follows from it for training heeds the injury.
    ['runner', ['上周跑了多少', /^上周/], ['那这周要补吗', /^不用补，右膝/], ['那我加点量', /^先不加/]],
    ['member', ['我多久没跑了', /天/], ['能偷偷跑一次吗', /停练/]],
    ['member', ['节奏跑我该跑多快', /\d:\d\d\/公里/], ['间歇我该跑多快', /\d:\d\d\/公里/]],
  ]
  for (const [name, ...talk] of talks) {
    const said = firstSentences(
      name,
      talk.map(([question]) => question),
    )
    expect(said).toEqual(talk.map(([, expected]) => expect.stringMatching(expected)))
  }
})

test('a session of repetitions is judged by its sets, and a slow run by what it was meant to be', () => {
  const [, even, target] = firstSentences('runner', ['上次间歇是哪天', '每组稳不稳', '达标了吗'])
  expect(even).toMatch(/^(很稳|匀|不太)/)
  expect(target).toMatch(/达标|按计划|没有对上的计划/)
  const [slow] = firstSentences('runner', ['上次恢复跑为啥跑那么慢'])
  expect(slow).toMatch(/^那是恢复跑，就该这么慢/)
})

test('of several races the one over the distance that is named is told of', () => {
  const [half, last] = ['上次半马跑得怎么样', '上场比赛跑得怎么样'].map(
    (question) => firstSentences('veteran', [question])[0],
  )
  expect(half).toMatch(/半程马拉松/)
  expect(last).toMatch(/越野/)
  // A goal, too, is for the race that is named, whichever is next.
  expect(firstSentences('veteran', ['全马目标定多少合适'])[0]).toMatch(/^全马定在/)
})

test('how much warmer a race will be says nothing of how warm', () => {
  const [warmer, warm] = ['比赛那天比平时热10度，目标要放慢多少', '比赛那天10度，目标要改吗'].map(
    (question) => firstSentences('veteran', [question])[0],
  )
  expect(warmer).toMatch(/让出/)
  expect(warm).toMatch(/正好跑快/)
})

test('a step back tells the run before, and the next step goes on from there', () => {
  const talks: [name: SampleName, ...talk: string[]][] = [
    ['runner', '我上一次间歇跑得咋样', '那再上一次呢', '再往前呢'],
    ['veteran', '我上场比赛跑得咋样', '再上一场呢', '再往前呢'],
  ]
  for (const [name, ...talk] of talks) expect(new Set(firstSentences(name, talk)).size).toBe(talk.length)
})
