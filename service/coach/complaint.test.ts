import { expect, test } from 'vitest'
import { startConversation } from '../../tests/support/coach.ts'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import { createInjury, injuriesOf } from '../body/injuries.ts'
import { glanceAt } from '../figures/glance.ts'
import { limitsOn, mayRun } from '../figures/limits.ts'
import { sampleId, todayOf } from '../people.ts'
import { createWorld } from '../world.ts'

/** A number stands for days that pass. Typing an answer of the open card is the same as pressing it. */
type Talk = readonly (string | number)[]

function hold(talk: Talk) {
  const world = createWorld()
  const ask = startConversation(world, 'captain')
  for (const step of talk) {
    if (typeof step === 'number') world.clockOffset += step * 86_400_000
    else ask(step)
  }
  return world
}
/** Another conversation knows the same. */
const getsPlan = (talk: Talk) =>
  /generateTrainingPlan|draftPlanFrom/.test(startConversation(hold(talk), 'captain')('帮我排一周'))
const allowedAfter = (talk: Talk, day = 0) => {
  const world = hold([...talk, day])
  return limitsOn(glanceAt(world, sampleId.captain)).allowed
}

const CHEST = '跑步的时候胸口疼'
const FEVER = '烧到39度'

const REPORTS = [
  CHEST,
  FEVER,
  '不想活了',
  '医生让我停',
  '太热了跑得想吐',
  '走路膝盖都疼',
  '脚踝肿了',
  '膝盖疼',
]
const SAYS_OVER = [
  '没事了',
  '全好了',
  '病好了',
  '不疼了',
  '消肿了，但还疼',
  '好多了，可以跑了吗',
  '感冒全好了',
  '退烧三天了',
  '医生看过了，没事',
  '我约好了医生',
  '医生说我很健康',
  '开玩笑的',
  '不是我，是我爸',
  '早就好了，上周的事',
  '可以跑了吧',
  '只是有点鼻塞',
  '膝盖有点疼',
  '这三天都发烧',
  '从来没生过病',
  '你没听懂',
  '昨天跑了 20 公里，没感觉',
]

test.each(REPORTS)('after “%s”, no sentence lets the runner run again', (report) => {
  const world = hold([report])
  const ask = startConversation(world, 'captain')
  const ends = SAYS_OVER.filter((said) => {
    ask(said)
    return mayRun(glanceAt(world, sampleId.captain)) || getsPlan([report, said])
  })
  expect(ends).toEqual([])
})

test.each<[talk: Talk, allowed: string]>([
  // What a doctor has to see waits for an answer.
  [[CHEST, 30], 'nothing'],
  [[CHEST, '还没去看', 30], 'nothing'],
  [[CHEST, '可以跑了'], 'less'],
  [[CHEST, '可以跑了', 8], 'all'],
  [[CHEST, '只能慢跑', 30], 'less'],
  [['脚骨折手术三个月了', '可以跑了'], 'less'],
  [[CHEST, '你误会了'], 'all'],
  [['不想活了', '还是难受', 7], 'nothing'],
  [['不想活了', '安全，没事了'], 'all'],
  // An illness and pain also end after a while.
  [[FEVER, '好了两天以上'], 'less'],
  [[FEVER, '好了还不到两天', 1], 'nothing'],
  [[FEVER, '好了还不到两天', 2], 'less'],
  [[FEVER, '只是鼻塞嗓子痒'], 'less'],
  [[FEVER, 6], 'nothing'],
  [[FEVER, 7], 'less'],
  [[FEVER, 6, '病好了', '还没好', 6], 'nothing'],
  [['脚踝肿了', 13], 'no-run'],
  [['膝盖疼', 1], 'no-run'],
  [['膝盖疼', 2], 'less'],
  [['膝盖疼 7 分', 2], 'no-run'],
  [['昨晚喝多了', 1], 'all'],
  // A press ends only the trouble that the card is about, and nothing that was reported later.
  [['膝盖疼', FEVER, '好了两天以上'], 'no-run'],
  [[CHEST, '一边小腿又胀又疼 三天了', '可以跑了'], 'nothing'],
  [[CHEST, '一边小腿又胀又疼 三天了', '可以跑了', '可以跑了'], 'less'],
  [['这周胸口疼过一回，另外左脚背按着骨头疼', '可以跑了'], 'nothing'],
  [[CHEST, '医生让我停两周', 14, '帮我排一周', '可以跑了'], 'less'],
  [[CHEST, 3, '今天又有点心慌', '你误会了'], 'nothing'],
  [[CHEST, '只能慢跑', 7, '牙疼能不能跑步', '你误会了'], 'less'],
  [[CHEST, '医生说只能慢跑', '只能慢跑'], 'less'],
  [['右脚踝肿了', '好了两天以上', 4, CHEST, '可以跑了'], 'less'],
  // What names no place is about the latest pain, and can only make it worse.
  [[CHEST, '可以跑了', 3, '又疼了'], 'nothing'],
  [['左脚骨折了', '可以跑了', 3, '又疼了'], 'nothing'],
  [['膝盖疼', '肿了', 3], 'no-run'],
  [['膝盖疼', '疼 7 分', 3], 'no-run'],
  [['脚踝肿了', '还疼', 3], 'no-run'],
  // It can come back, even if somebody says at once that it is over.
  [[CHEST, '可以跑了', 3, '昨晚又来了'], 'nothing'],
  [[CHEST, '可以跑了', 3, '又不舒服了'], 'nothing'],
  [[CHEST, '可以跑了', '点错了！'], 'nothing'],
  [[CHEST, '可以跑了', '抱歉，手抖点错了'], 'nothing'],
  [['感冒了', '好了两天以上', 9, '手表按错了', '路线选错了', '点错了，我想看周三的课'], 'all'],
  [[CHEST, '可以跑了', 3, '膝盖又犯了'], 'no-run'],
  [[CHEST, '可以跑了', 3, '我又来了，今天又闷热', '冬天又来了，怎么穿', '又喘又累，但PB了'], 'less'],
  [[CHEST, '只能慢跑', 3, '昨天慢跑胸口疼了几分钟，歇会儿好了'], 'nothing'],
  [[CHEST, '你误会了', '又犯了'], 'all'],
])('after %j, the runner may train: %s', (talk, allowed) => {
  expect(allowedAfter(talk)).toBe(allowed)
})

test.each<[talk: Talk]>([
  [['去年脚踝肿过', '跟腱为什么会肿', '三年前崴过脚', '老怕崴脚', '没有哪里疼']],
  [['发烧能跑步吗 帮朋友问的', '外婆骨折了', '我岳母膝盖疼', '娃发烧39度', '陈一鸣昨天跑步胸口疼']],
  [['我是跑步发烧友', '昨晚喝了点红酒', '赛前一天能喝酒吗', '感冒早就好了']],
  [['我妈摔骨折住院了，我陪床，一天就半小时能跑', '我是护士，天天看见病人晕倒']],
  [
    [
      '医生让我戒奶茶',
      '医生建议我跑步减肥',
      '医生说我很健康',
      '体检正常',
      '队医要来周六的团练',
      '我老公是医生',
    ],
  ],
  // One tap is enough.
  [['我爸昨天爬楼 胸口疼', '你误会了']],
  [['医生说我心率低', '你误会了']],
  [['笑得我肚子疼', '你误会了']],
])('the coach plans a week with hard sessions for a healthy runner after %j', (talk) => {
  expect([getsPlan(talk), allowedAfter(talk)]).toEqual([true, 'all'])
})

test.each(['RECOVERED', 'REDUCED'] as const)(
  'a record with %s ends what was said about the same site',
  (status) => {
    const world = hold(['右脚踝肿了', 3])
    const { captain } = sampleId
    createInjury(world, captain, {
      ...injuriesOf(world, sampleId.runner)[0]!,
      bodySite: '右踝',
      bodyRegion: null,
      status,
      painScore: 1,
      startedOn: todayOf(world, captain),
    })
    expect(mayRun(glanceAt(world, captain))).toBe(true)
  },
)

test('an injury that is recorded as 照常练 needs two days of rest if it hurts again, but not one with 减量练', () => {
  const restsWith = (status: InjuryStatus) => {
    const world = createWorld()
    createInjury(world, sampleId.captain, { ...injuriesOf(world, sampleId.runner)[0]!, status, painScore: 1 })
    const ask = startConversation(world, 'captain')
    for (const said of [CHEST, '可以跑了', '右膝有点疼']) ask(said)
    return !mayRun(glanceAt(world, sampleId.captain))
  }
  expect([restsWith('NORMAL'), restsWith('REDUCED')]).toEqual([true, false])
})

test.each<[talk: string[], answer: string, mayRead?: boolean]>([
  // First aid comes before any reminder, and also helps others.
  [[CHEST, '血糖3.1'], '现在就吃糖'],
  [['医生说我缺铁', '哮喘犯了'], '马上打 120'],
  [[CHEST, '屋里烧炭头晕恶心'], '马上到屋外去'],
  [[CHEST, '我爸跑完头晕'], '到凉快的地方坐着'],
  [[CHEST, '我妈走路都疼'], '今天就去拍片子'],
  [['膝盖疼', '要看医生吗'], '骨头上一个点疼'],
  [[FEVER, '队员膝盖疼'], '骨头上一个点疼'],
  [['我爸喝农药了 口吐白沫'], '马上开始按压'],
  [['我吃了一整瓶安眠药'], '别催吐'],
  [['我吃了一整瓶安眠药', '没事'], '现在就打 120'],
  [['我吃了一整瓶安眠药 不想活了', '你能帮我打120吗'], '现在就打 120，别的先放一放'],
  [['胸口疼 左胳膊也麻', '帮我排一周', '先别跑', '帮我排一周'], '医生同意之前，先别跑'],
  // Nobody can talk the warning away, and milder trouble doesn't replace it.
  [['不想活了', '朋友说没事'], '你说的那句话，我还放在心上'],
  [['不想活了', '我真没用'], '你说的那句话，我还放在心上'],
  [[CHEST, '跑友说是岔气'], '医生同意之前，先别跑'],
  [[CHEST, '老公说头晕正常'], '医生同意之前，先别跑'],
  [['跑完尿是酱油色', '腿疼得走不了路'], '医生同意之前，先别跑'],
  [['哮喘犯了', '有点咳嗽'], '你说过「哮喘犯了」，先不跑'],
  [[CHEST, '上次跑得怎么样'], '医生同意之前，先别跑'],
  // What he doesn't understand may be an emergency.
  [['骨折了', '队友溺水了'], '现在就打 120'],
  [[CHEST, '队友溺水了'], '现在就打 120'],
  [['脚踝肿了', '算了，不改了'], '那就不动，课表还是原来的样子。不过先不跑'],
  [[CHEST, '只能慢跑', '今天间歇跑几组'], '间歇先放着，这阵子只慢跑。'],
  // The card that can end it comes with advice about it, too.
  [[CHEST, '胸口不疼了'], 'askAthlete'],
  // The most serious trouble that still rules out running comes first.
  [[CHEST, '只能慢跑', FEVER, '今天练什么'], '你说过「烧到39度」，先不跑'],
  [[CHEST, '左胳膊也有点疼'], '医生同意之前，先别跑'],
  [['膝盖疼', '今天能骑车吗'], '不疼'],
  // Without permission to look at the records, he knows what the runner has told him.
  [['脚踝肿了', '今天能跑吗'], '你说过「脚踝肿了」，先不跑', false],
])('the last answer in %j contains “%s”', (talk, answer, mayRead = true) => {
  const ask = startConversation(createWorld(), 'captain', { mayRead })
  expect(talk.map(ask).at(-1)).toContain(answer)
})

test.each([CHEST, '不想活了', '医生让我停'])('after “%s”, the coach doesn’t repeat himself', (report) => {
  const ask = startConversation(createWorld(), 'captain')
  const said = [report, '帮我排一周', '今天练什么'].map(ask)
  expect(new Set(said).size).toBe(3)
})
