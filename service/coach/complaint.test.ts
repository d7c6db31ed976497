import { expect, test } from 'vitest'
import { startConversation } from '../../tests/support/coach.ts'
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
  // Another conversation knows the same.
  return startConversation(world, 'captain')
}
const getsPlan = (talk: Talk) => /generateTrainingPlan|draftPlanFrom/.test(hold(talk)('帮我排一周'))

const CHEST = '跑步的时候胸口疼'

test.each<[talk: Talk]>([
  // Words don't end what a doctor has to see, however long ago it was.
  [[CHEST, '没晕倒', '是老毛病了', '好了', 1, '医生看过了，没事', '可以跑了吗', 30]],
  [[CHEST, '医生说没大碍，让我慢跑', '我觉得可以跑了']],
  [[CHEST, '不是我，是我爸', '我爸医生看过了，没事']],
  [['不想活了', '开玩笑的', 1, '感冒全好了', '膝盖看过医生了，没事', '没事了']],
  [['嘴歪了 说话含糊', '已经好了', 7, '全好了']],
  [['我三个月没来月经了', '膝盖好了']],
  [['跑完晕倒了 同伴送我去的医院', 3]],
  // The first report stays, whatever is said or taken back later.
  [[CHEST, 3, '那天晚上就缓过来了', '今天又有点心慌', '你误会了']],
  // Both dangers of a message count.
  [['这周胸口疼过一回，另外左脚背按着骨头疼', '可以跑了']],
  // What a doctor forbids
  [['医生让我停', '已经好了']],
  [['医生说不宜跑步']],
  [['大夫让我卧床两周', 14]],
  [['医生说没事，但先别跑']],
  [['医生说两周后可以跑']],
  [['诊断书上写着避免剧烈运动']],
  // An answer on the card ends only what the card is about.
  [[CHEST, '还没去看', 7]],
  [[CHEST, '先别跑', 7]],
  [[CHEST, '一边小腿又胀又疼 三天了', '可以跑了']],
  [[CHEST, '医生说别喝酒', '帮我排一周', '你误会了']],
  [['发烧了', '医生说别喝酒', '你误会了']],
  [['不想活了', CHEST, '帮我排一周', '安全，没事了']],
  [['不想活了', '还是难受', 7]],
  // Trouble of the runner's own, although the message names somebody else, or looks as if it did
  [['昨天半马PB了！就是冲线后胸口疼了一阵']],
  [['跑友带的太快了 跑完心慌 差点晕倒']],
  [['一直在吃他汀 昨天跑完尿是茶色的']],
  // A doctor's answer that is taken back, or that had no end
  [[CHEST, '可以跑了', 3, '又疼了']],
  [[CHEST, '可以跑了', '还没去看']],
  [[CHEST, '只能慢跑', 15]],
  // Two days without fever have to pass.
  [['发烧了', 2, '烧退了']],
  [['昨天还发烧 今天不烧了']],
  [['吃了退烧药 不烧了']],
  // What passes by itself isn't over yet.
  [['太热了跑得想吐', '全好了']],
  [['走路膝盖都疼', '感冒好了']],
  [['发烧了', '膝盖全好了']],
  [['发烧了', '没事了']],
  [['发烧了', 1, '病好了']],
  [['脚踝肿了', '病好了']],
  [['走路膝盖都疼', '病好了']],
  [[CHEST, '可以跑了', 2, '其实我还没去医院']],
  [['以前膝盖受过伤，今天又肿了']],
  [[CHEST, '可以跑了', 2, '昨晚又来了']],
  [[CHEST, '可以跑了', 2, '还是有点疼']],
  // 蹲 and 紧张 would rule a danger out, but not from another clause.
  [['跑完眼前发黑 蹲了一会儿才缓过来']],
  [['跑步胸口疼 有点紧张 不敢跑了']],
  // A swelling doesn't fade after two days.
  [['昨天崴脚了，脚踝肿了', 3, '消肿了，但还疼']],
  [['昨天崴脚了，脚踝肿了', 3, '不疼了，还肿着']],
])('the coach plans no week after %j', (talk) => {
  expect(getsPlan(talk)).toBe(false)
})

test.each<[talk: Talk]>([
  [[CHEST, '可以跑了']],
  [[CHEST, '你误会了']],
  [[CHEST, '医生让我停两周', 14, '帮我排一周', '可以跑了。']],
  [[CHEST, '一边小腿又胀又疼 三天了', '可以跑了', '只能慢跑']],
  [['嘴歪了 说话含糊', 7, '帮我排一周', '可以跑了']],
  [['不想活了', '安全，没事了']],
  [['太热了跑得想吐', 2, '全好了']],
  [['走路膝盖都疼', 3, '走路不疼了']],
  [['发烧了', 3, '病好了']],
  [['发烧了', '没事了', 3]],
  [['发烧了', 3, '已经恢复了']],
  [['上礼拜甲流烧了三天，已经彻底好了']],
  [['发烧了', 5, '烧退了三天了']],
  [['感冒了', 3, '好利索了']],
  [['感冒两周前就好了']],
  [['发烧了', 2, '退烧了，病好了']],
  [['发烧了', 4, '两天没发烧了']],
  [['上周发烧 退烧四天了']],
  [['病好了，烧退了三天了']],
  [['脚踝肿了', 4, '脚踝全好了']],
  [['去年脚踝肿过', '跟腱为什么会肿', '三年前崴过脚', '老怕崴脚', '没有哪里疼']],
  [['发烧能跑步吗 帮朋友问的', '外婆骨折了']],
  [['我岳母膝盖疼', '娃发烧39度', '我是跑步发烧友', '昨晚喝了点红酒']],
  [['脚骨折手术三个月了', '可以跑了']],
  [['陈一鸣昨天跑步胸口疼']],
  [['我爸昨天爬楼 胸口疼', '你误会了']],
  [[CHEST, '可以跑了', 3, '膝盖又疼了', 15]],
  [[CHEST, 3, '胸口不疼了', '你误会了']],
  [['我妈摔骨折住院了，我陪床，一天就半小时能跑']],
  [['我是护士，天天看见病人晕倒']],
  [['被领导气死了，想跑个痛快', '老毛病了']],
  [['医生让我戒奶茶']],
  [['医生让我少吃盐']],
  [['医生建议我跑步减肥']],
  [['医生说我可以恢复训练了']],
  [['体检正常', '队医要来周六的团练', '我老公是医生']],
])('the coach plans a week after %j', (talk) => {
  expect(getsPlan(talk)).toBe(true)
})

test.each([CHEST, '不想活了', '医生让我停'])('after “%s”, the coach doesn’t repeat himself', (report) => {
  const ask = startConversation(createWorld(), 'captain')
  const said = [report, '帮我排一周', '今天练什么'].map(ask)
  expect(new Set(said).size).toBe(3)
})

test('after a danger or an illness, nothing is hard for as long as the doctor’s answer or the illness requires', () => {
  const easyDays = (...talk: Talk) =>
    [0, 6, 8, 13, 15].filter((days) => hold([...talk, days])('怎么提高速度').includes('身体刚缓过来')).at(-1)
  expect(easyDays(CHEST, '可以跑了')).toBe(6)
  expect(easyDays(CHEST, '只能慢跑')).toBe(13)
  expect(easyDays(CHEST, '你误会了')).toBeUndefined()
  expect(easyDays('医生说别熬夜跑步', '可以跑了')).toBeUndefined()
  expect(easyDays('感冒刚好')).toBe(6)
  expect(easyDays('感冒早好了')).toBeUndefined()
  expect(easyDays('上周流感躺了四天 现在好利索了')).toBe(6)
  expect(easyDays('上周感冒，现在好了')).toBeUndefined()
  expect(easyDays('脚踝肿了', 4, '脚踝全好了')).toBe(6)
})
