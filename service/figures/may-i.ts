import { once } from './glance.ts'
import foods from './foods.json'
import pastimes from './pastimes.json'
import { numberIn, spaced } from './words.ts'

/** Whether something that the question names may be eaten or done: around a run, and around a race */

type Kind = { named: string } & Record<string, string>

/** 泡面 isn't 面, and of several kinds there is no one thing to say. */
function saidOf(kinds: readonly Kind[], question: string) {
  const found = kinds.flatMap(({ named, ...says }) => {
    const [name] = new RegExp(named).exec(question) ?? []
    return name ? { name, says } : []
  })
  const distinct = found.filter(
    ({ name }) => !found.some((other) => other.name !== name && other.name.includes(name)),
  )
  return distinct.length === 1 ? distinct[0]! : null
}

/** When it is to be eaten, where the question says so */
const TIMES: [when: string, words: RegExp][] = [
  ['morning', /(比赛|赛)(那天|当天|日)?的?(早|当天)|起跑前|发枪前|赛前早餐/],
  [
    'eve',
    /(比赛|赛|半马|全马|马拉松|长跑|长距离|拉练)的?前(一|1)?(天|晚|夜)|(明天|明早|后天).*(今晚|晚上|今天)|今晚.*(明天|明早)/,
  ],
  ['way', /路上|补给|中途|半路|比赛(时|中)|胶/],
  ['wait', /刚[吃喝]|^(?!.*(跑|练)完).*[吃喝](完|了|过)/],
  ['after', /(跑步?|练|比|拉)完|跑后|跑步(以?后)|训练后|夜跑回来/],
  ['before', /(跑|练|训练|跑步|晨跑)之?前|再去跑|就去跑/],
]

/** Up to so many degrees: what to wear in a race, and how much slower a kilometre is */
const WARMTHS: [upTo: number, wear: string, slower: string][] = [
  [-1, '穿薄长袖加马甲、长裤，手套和帽子都戴上', '能跑，热身多 5 分钟，头三公里慢一点'],
  [5, '穿薄长袖、手套和帽子，起跑前再披件旧外套', '正好跑快，配速不用改，热身多 5 分钟'],
  [10, '穿短袖短裤，加袖套和手套，跑热了就卷下去', '正好跑快，配速不用改'],
  [17, '穿短袖短裤就够，站着有点凉才对', '不算热，配速不用改'],
  [21, '穿背心短裤，戴顶帽子', '每公里慢 5 到 10 秒，水站都喝'],
  [25, '穿背心短裤，戴帽子，抹防晒', '每公里慢 10 到 15 秒，水站都喝'],
  [60, '穿最薄的背心短裤，戴帽子，抹防晒', '每公里慢 20 秒以上，当长跑跑完'],
]

/** 比平时热 10 度, 降了 8 度: by how much, not how warm it is */
const WARMER_BY = /[热高冷低暖升降差](了|出|出来)?\s*(\d{1,2}|十|好?几)\s*(来|几|多)?度/
const IS_EXTREME = /最[高低]\s*\d/

function warmthSaid(question: string) {
  if (WARMER_BY.test(question) && !IS_EXTREME.test(question)) return null
  const [, below, degrees] = /(零下|-)?\s*(\d{1,2})\s*(?:来|几|多)?度/.exec(question) ?? []
  if (!degrees) return null
  const warmth = below ? -Number(degrees) : Number(degrees)
  const [, wear, slower] = WARMTHS.find(([upTo]) => warmth <= upTo)!
  const asksWear = /穿|衣|背心|袖|短裤|长裤|保暖|手套/.test(question)
  const say = asksWear
    ? wear
    : slower.replace('配速不用改', /目标/.test(question) ? '目标不用改' : '配速不用改')
  const wind = !asksWear && /风/.test(question) ? '风大就跟着一群人、按用力跑，慢一两分钟正常。' : ''
  return spaced(`${below ? '零下' : ''}${degrees}度${say}。${wind}`)
}

const CLOCK = /(\d{1,2}|[一二两三四五六七八九十]{1,3})点(半)?/g
const SINCE = /(?:吃|饭|喝).{0,6}?(半|\d+|[一两三])\s*(?:个半?)?(小时|钟头|分钟)(半)?/

/** Between a meal and a run: 六点吃的，八点跑; 吃完一小时 */
function minutesBetween(question: string): number | null {
  const [meal, run] = [...question.matchAll(CLOCK)].map(
    ([, hour, half]) => numberIn(hour) * 60 + (half ? 30 : 0),
  )
  if (meal !== undefined && run !== undefined && /吃|饭/.test(question))
    return (run - meal + 12 * 60) % (12 * 60)
  const [whole, amount, unit] = SINCE.exec(question) ?? []
  if (!amount || /[跑练]完/.test(question)) return null
  if (unit === '分钟') return Number(amount)
  return amount === '半' ? 30 : numberIn(amount) * 60 + (whole!.includes('半') ? 30 : 0)
}

const GAPS: [from: number, say: string][] = [
  [120, '能跑，隔两小时够了，吃得很撑就再等半小时。'],
  [60, '能慢跑，想跑快就再等一小时。'],
  [30, '先走 20 分钟再慢跑，正餐要隔一两个小时才踏实。'],
  [0, '还太早，先走一走，正餐隔一两个小时再跑。'],
]

/** 晚上吃啥，我不爱吃面 asks for anything else. */
const DISLIKED = /(不爱|不喜欢|讨厌|吃不惯)吃?[^\s，。；]{1,4}/g

/** By the time of which the coach speaks, unless the question names another */
export const maybeFigures = once(({ question }) => {
  const food = saidOf(foods, question.replaceAll(DISLIKED, ''))
  const pastime = saidOf(pastimes, question)
  const named = TIMES.find(([, words]) => words.test(question))?.[0]
  const say = (text = '', name = '') => text.replace('{named}', name)
  const gap = minutesBetween(question)
  return {
    warmth: warmthSaid(question),
    gap: gap === null ? null : GAPS.find(([from]) => gap >= from)![1],
    ...(food &&
      Object.fromEntries(
        Object.keys(food.says).map((when) => [`food-${when}`, say(food.says[named ?? when], food.name)]),
      )),
    ...(pastime && {
      'pastime-eve': say(pastime.says.eve, pastime.name),
      'pastime-after': say(pastime.says.after, pastime.name),
    }),
  }
})
