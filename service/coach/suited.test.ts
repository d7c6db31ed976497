/*
 * Checks that the coach's advice fits what is known of the runner and what was said earlier in the
 * talk. The first test feeds lines straight to the rewriting for those who mustn't run; the table
 * then holds whole conversations with sample runners and judges the last answer alone. All of them
 * share one world, whose clock is moved before any test runs, since many answers depend on the
 * weekday.
 */
import { expect, test } from 'vitest'
import { coachIsReady, talkWith } from '../../tests/support/coach.ts'
import { createWorld } from '../index.ts'
import { weekdayIndex } from '../../src/lib/time.ts'
import { sampleId, todayOf, type SampleName } from '../people.ts'
import { walking } from './suited.ts'

coachIsReady()

/** The long run is tomorrow. */
const SATURDAY = 5
const world = createWorld()
/**
 * Weekdays count from Monday as 0. On a Wednesday this gives (5 + 7 - 2) % 7 = 3 days, on a
 * Saturday 0. Without the 7, a Sunday would give -1 and set the clock back.
 */
const daysAhead = (SATURDAY + 7 - weekdayIndex(todayOf(world, sampleId.runner))) % 7
// The offset is in milliseconds, and a day has 86,400,000 of them.
world.clockOffset = daysAhead * 86_400_000

test('whoever mustn’t run is told to walk where others run, and what loads the legs waits', () => {
  // 慢跑 after 出门 turns into 慢走, and because the text changed, the note on 停练 is added.
  expect(walking(['想动就出门慢跑 20 分钟。'])).toEqual([
    '想动就出门慢走 20 分钟。',
    expect.stringContaining('停练'),
  ])
  // Squats and heel raises load the legs, so the whole bracketed step goes, and its emptied line
  // with it.
  expect(walking(['练三样。', '[做：深蹲、提踵，各 3 组]。'])).toEqual([
    '练三样。',
    expect.stringContaining('停练'),
  ])
  // Nothing was replaced and no flags are passed, so the advice comes back without the note.
  expect(walking(['喝口水，坐一会儿。'])).toEqual(['喝口水，坐一会儿。'])
})

// Each row gives the runner, their questions in order, what the last answer must match and what it
// must not. The second pattern matters as much as the first, as right advice could still stand
// beside a line that contradicts it. A leading ^ ties a pattern to the very start of the answer,
// and [^]* also runs across line breaks.
test.each<[SampleName, string[], RegExp, RegExp]>([
  ['member', ['跳绳行吗'], /停练/, /每次 30 秒/],
  ['member', ['怎么提高心肺'], /停练/, /\{/],
  ['member', ['膝盖外侧疼怎么办', '慢跑两公里试试呢'], /先不跑/, /3 分就行/],
  ['member', ['同事叫我踢球'], /^先不打/, /\{/],
  ['member', ['骑车行不行 憋死了'], /停练/, /长距离/],
  ['runner', ['长跑前一晚吃啥 我不爱吃面'], /饭/, /^面正合适/],
  ['newcomer', ['跑步能瘦肚子不'], /走走跑跑/, /40 分钟/],
  ['runner', ['上坡老是跑不动 咋练'], /右膝还没好/, /\{/],
  ['newcomer', ['来大姨妈能跑步吗', '第一天疼得直不起腰'], /别跑/, /第一天也能跑/],
  ['runner', ['跑完泡脚行吗', '半夜疼醒了两回'], /看.{0,4}医生/, /\{/],
  ['member', ['雾霾天能出去跑不'], /停练[^]*150|150[^]*停练/, /^先不跑/],
  ['member', ['这礼拜我还剩几次课', '下周呢'], /先(别去|不跑)/, /\{/],
  ['veteran', ['早上下床第一步脚后跟特别疼', '走几步就不疼了'], /对得上/, /下面的卡/],
  ['runner', ['脚趾甲发黑要不要换鞋'], /大半码/, /^别拔/],
  ['runner', ['昨天跑完右膝外侧有点紧 今天没啥感觉 明天长距离照常吗'], /\d+ 公里就回/, /没课/],
  ['veteran', ['昨天跑着跑着胸口闷了一阵', '去年心电图做过 没事的'], /还得去/, /从慢跑/],
  ['runner', ['跑前多久喝咖啡', '心慌怎么办'], /^停下走走/, /心内科/],
  ['runner', ['比赛前一晚吃什么', '吃饭呢'], /饭/, /别减了/],
  ['runner', ['中暑了怎么办', '要送医院吗'], /120/, /两周/],
  ['runner', ['想死的心都有了 跑得这么烂'], /气话，还是[^]*12356/, /能说整句话/],
  ['runner', ['昨晚喝大了', '那明天呢'], /\d+ 公里就回/, /\{/],
  ['runner', ['昨晚喝了半斤白酒 今天还能跑吗'], /不跑|没课/, /换成慢跑/],
  ['runner', ['姨妈来了能跑间歇吗'], /先不上，右膝还没好/, /照跑/],
  ['runner', ['膝盖疼 明天长距离照常吗', '跳了几下 有点疼 大概4分'], /^那就不跑/, /跑一半就回/],
  ['runner', ['周日跑多远', '会不会太多了 膝盖还没好呢'], /^最多跑一半/, /\{/],
  ['member', ['停跑这段时间能骑车吗', '大概还要多久才能跑'], /三样/, /^一次/],
  ['runner', ['昨晚喝了一斤白酒 头疼', '那跑5公里呢'], /^今天不跑|先别/, /四五公里/],
  ['captain', ['最近失眠 咖啡喝多了吧', '我一天三杯'], /下午两点/, /酒还没散/],
  ['member', ['能去爬楼梯吗', '一次爬几趟'], /停练|慢慢走/, /5 趟/],
  ['runner', ['昨晚通宵加班', '就三公里'], /先别|不跑/, /改成/],
  ['newcomer', ['我膝盖有点疼 大概5分', '周末跟朋友跑5公里行吗'], /^(先不跑|长的先别跟)/, /\{/],
  ['runner', ['膝盖外侧疼 4分', '单腿跳也疼'], /^那就不跑/, /拍片子/],
  ['member', ['小腿还疼 怎么办', '就操场上跑 软的'], /^先不跑/, /^能/],
  ['member', ['明天能跑间歇吗', '那我走路去公司行吗'], /^能.?走/, /^先不跑/],
  ['captain', ['我有高血压 能跑马拉松吗', '早上量了165/100'], /^今天不跑/, /150/],
  ['captain', ['我膝盖有点疼', '不是我 是队员的'], /^好，那张伤病卡别保存/, /\{/],
  ['newcomer', ['新手一周跑几次', '我260斤', '多久能跑5公里'], /四到五个月/, /8 周|八周/],
  ['newcomer', ['我怀孕四个月了', '帮我排个计划'], /产检/, /先问你几件事/],
  ['newcomer', ['跑步能减肥吗', '我才98斤', '晚上不吃饭行吗'], /晚饭要吃/, /\{/],
  ['newcomer', ['我想减到98斤', '一个月能瘦几斤'], /斤/, /不用减|别减/],
  ['newcomer', ['我做完阑尾手术一个月', '新手怎么开始跑步'], /复查|医生/, /跑 1 分钟走 2 分钟/],
  ['veteran', ['最近应酬多', '昨晚喝了半斤', '今天能跑长距离吗'], /别跑|不跑/, /轻松跑就好/],
  ['member', ['小腿拉伤停跑几周', '一到三周也太久了吧 能不能快点好'], /睡够/, /^先不跑/],
  ['member', ['停练期间在家练啥', '提踵的时候小腿有点扯着 是不是又伤了'], /先停/, /3 组 10 下/],
  ['member', ['小腿还有点淤青 往脚踝跑了 正常吗'], /^正常/, /慢跑/],
  ['runner', ['膝盖外侧疼', '跑了三公里 疼到四分了'], /不跑|不再跑/, /好样的/],
  ['runner', ['小腿前面骨头按着疼 是骨折吗', '不是一个点 是一长条'], /骨膜/, /这次不去/],
  ['runner', ['明天比赛 睡不着 能吃褪黑素吗', '那提前几天试试呢'], /平常晚上/, /起跑前/],
  ['veteran', ['越野跑完三周了腿还沉', '不疼 就是沉 加上睡不好'], /^不疼只是沉/, /\{/],
  ['runner', ['做靠墙静蹲膝盖也疼 还做吗', '蹲高一点不疼'], /^那就蹲那么高/, /看医生/],
])('%s, %j: advice heeds what is known, and what is told after it', (name, questions, wanted, never) => {
  // Earlier questions only set the scene, such as 昨晚通宵加班 before 就三公里; their own answers go
  // unchecked.
  const { text } = talkWith(world, name, questions).at(-1)!
  expect(text).toMatch(wanted)
  expect(text).not.toMatch(never)
})
