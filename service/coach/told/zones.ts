import { profileFormOf } from '../../../src/profile/form.ts'
import { easyPaces, heartRateFor, meFigures, thresholdToday } from '../../figures/ability.ts'
import type { Glance } from '../../figures/glance.ts'
import { numberIn, paceText } from '../../figures/words.ts'
import { people } from '../../people.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import type { Tellers } from './tellers.ts'

/** In which zone a heart rate or a pace lies, and where a zone begins and ends */

/** 那 170 呢 goes on from another one: of several the last is meant. */
const lastOf = (named: RegExp, question: string): readonly (string | undefined)[] =>
  [...question.matchAll(named)].at(-1) ?? []

/** 530, 5:30, 5 分半 */
const PACE = /(?<!\d)([3-9])\s*(?:[:：]\s*([0-5]\d)|分(半|[0-5]\d)?|([0-5]\d))(?!\d|\s*(?:钟|公里|米|次|岁))/g

/** Seconds per kilometre; null where none is named */
export function paceIn(question: string): number | null {
  const [, minutes, ...rest] = lastOf(PACE, question)
  const more = rest.find(Boolean)
  return minutes ? Number(minutes) * 60 + (more === '半' ? 30 : Number(more ?? 0)) : null
}

/** What each is for */
const ZONES = [
  '恢复跑就在这里，第二天腿会轻。',
  '平时慢跑就在这里，能整句说话。',
  '比慢跑快、还没到阈值，马拉松配速在这一段，平时少跑。',
  '阈值就在这里，说得出短句，一堂课里跑二三十分钟。',
  '间歇才跑到这里，一次几分钟。',
] as const
const NAMES = '一二三四五'

/** Seconds per kilometre on either side of the threshold that still are it */
const AROUND = 5

/** The slower end of each zone but the first, by pace and by heart rate */
function boundsOf(glance: Glance) {
  const [threshold, easy] = [thresholdToday(glance), easyPaces(glance)]
  if (!threshold || !easy) return null
  const paces = [easy[1], easy[0], threshold + AROUND, threshold - AROUND]
  const hearts = paces.flatMap((pace) => heartRateFor(glance, pace) ?? [])
  return { paces, hearts: hearts.length === paces.length ? hearts : null }
}

const clock = (pace: number) => paceText(pace).replace('/公里', '')

/** 二区心率是多少到多少 */
function rangeTold(glance: Glance, zone: number): string[] | null {
  const bounds = boundsOf(glance)
  if (!bounds) return null
  const { paces, hearts } = bounds
  const [slow, fast] = [paces[zone - 1], paces[zone]]
  const pace = !slow ? `慢于${clock(fast!)}` : !fast ? `快于${clock(slow)}` : `${clock(fast)}–${clock(slow)}`
  const [low, high] = [hearts?.[zone - 1], hearts?.[zone]]
  const heart = !low ? `${high}以下` : !high ? `${low}以上` : `${low}–${high}`
  return [
    hearts
      ? `你的${NAMES[zone]}区是心率${heart}，配速${pace}/公里。`
      : `你的${NAMES[zone]}区是配速${pace}/公里。`,
    ZONES[zone]!,
  ]
}

const HEART = /(?<![\d:：.])(1\d\d|20\d|[89]\d)(?![\d:：.]|\s*(?:公里|米|分|斤|天|次|元|块))/g
const ZONE = /(?:zone|z|第)\s*([1-5])(?!\d)|([一二三四五1-5])\s*区/gi

/** 心率 160 是几区, 配速 5 分算几区, 二区多少 */
function zoneTold(glance: Glance): string[] | null {
  const { question } = glance
  const [, digit, sign] = lastOf(ZONE, question)
  if (digit || sign) return rangeTold(glance, numberIn(digit ?? sign) - 1)
  const bounds = boundsOf(glance)
  const [, heart] = lastOf(HEART, question)
  if (heart && bounds?.hearts) {
    const zone = bounds.hearts.filter((bound) => Number(heart) >= bound).length
    return [`心率${heart}在你的${NAMES[zone]}区。`, ZONES[zone]!]
  }
  const pace = paceIn(question)
  if (!pace || !bounds) return null
  const zone = bounds.paces.filter((bound) => pace <= bound).length
  // 5 分半对我算快吗
  const verdict = /快/.test(question)
    ? zone < 2
      ? '不快，'
      : '快，'
    : /慢/.test(question)
      ? zone
        ? '不慢，'
        : '慢一点正好，'
      : ''
  return [`${verdict}${paceText(pace)}在你的${NAMES[zone]}区。`, ZONES[zone]!]
}

const [FASTEST, SLOWEST] = [180, 480]
/** Seconds per kilometre; null beyond what anybody runs */
export function paceAtHeart(glance: Glance, heart: number): number | null {
  let pace = FASTEST
  while (pace < SLOWEST && (heartRateFor(glance, pace) ?? 0) > heart) pace++
  return pace === FASTEST || pace === SLOWEST ? null : pace
}

/** 心率 150 我该跑多快 */
function paceAtHeartTold(glance: Glance): string[] | null {
  const [, heart] = lastOf(HEART, glance.question)
  if (!heart) return null
  const pace = paceAtHeart(glance, Number(heart))
  if (!pace) return null
  return [`${paceText(pace)}上下，心率大约就是${heart}。`, '天热、上坡、没睡好，同样的心率每公里会慢十来秒。']
}

/** 按 4 分 23 跑，心率大概多少 */
function heartAtPaceTold(glance: Glance): string[] | null {
  const pace = paceIn(glance.question)
  const heart = heartRateFor(glance, pace)
  if (!pace || !heart) return null
  return [
    `${heart}上下，${paceText(pace)}。`,
    '天热、上坡、没睡好会高五到十下；跑得久，后面也会慢慢往上漂几下。',
  ]
}

/** 我储备心率多少, 阈值心率和最大心率差多少 */
function heartsTold(glance: Glance): string[] | null {
  const { restingHeartRate, maxHeartRate } = profileFormOf(
    profileOf(glance.world, glance.userId),
    glance.today,
  )
  const [rest, most, threshold] = [restingHeartRate, maxHeartRate, meFigures(glance).thresholdHr].map(Number)
  if (!rest || !most) return null
  const all = `最大心率${most}，静息心率${rest}${threshold ? `，阈值心率${threshold}` : ''}。`
  // 储备心率的 60% 是多少, and then 70% 呢
  const share = Number([...glance.question.matchAll(/(\d\d)\s*[%％]/g)].at(-1)?.[1])
  if (share) return [`${Math.round(rest + (share / 100) * (most - rest))}，储备心率的${share}%。`, all]
  const [, beats] = /(?<!\d)(1\d\d)占/.exec(glance.question) ?? []
  if (beats) return [`${Math.round((100 * Number(beats)) / most)}%，你的最大心率是${most}。`]
  return /阈/.test(glance.question) && threshold
    ? [`差${most - threshold}下。`, all]
    : [`你的储备心率是${most - rest}。`, all]
}

/** 我 ftp 多少, 我临界配速: whatever it is called, a runner's is the threshold. */
function thresholdTold(glance: Glance): string[] | null {
  const { thresholdPace, thresholdHr } = meFigures(glance)
  if (!thresholdPace) return null
  return [
    `你的阈值配速是${thresholdPace}${thresholdHr ? `，心率${thresholdHr}上下` : ''}。`,
    '跑步里说的临界配速、FTP，差不多都是它：全力能撑一小时左右的速度。',
  ]
}

/** Where it lies for most who run regularly */
const USUAL_OXYGEN = { FEMALE: ['女生', 40, 50], MALE: ['男生', 45, 55] } as const
const JUDGES = /水平|算|[高低好差]|正常|怎么样|咋样/

/** Up to there it is called so, of a woman; a man's are so much higher. */
const OXYGEN_LEVELS: [upTo: number, verdict: string][] = [
  [28, '偏低，跑起来涨得最快'],
  [39, '不差，刚开始跑的人多半这样'],
  [50, '不错，常跑步的人多在这里'],
  [Infinity, '很高，业余里少见'],
]
const MORE_OF_MEN = 5

/** 手表说我最大摄氧量 35 是不是很差 */
function oxygenNamedTold({ world, userId, question }: Glance): string[] | null {
  const value = Number(/(?<!\d)([2-8]\d)(?!\d|岁|公里|分)/.exec(question)?.[1])
  if (!value) return null
  const isWoman =
    /女/.test(question) || (people(world).get(userId)!.gender === 'FEMALE' && !/男/.test(question))
  const own = isWoman ? value : value - MORE_OF_MEN
  return [
    `${OXYGEN_LEVELS.find(([upTo]) => own < upTo)![1]}。`,
    `常跑步的${isWoman ? '女生多在 40 到 50' : '男生多在 45 到 55'}；手表的数差三五点，看它几个月往上还是往下。`,
  ]
}

/** 我最大摄氧量多少, 我的 vo2max 在女生里算啥水平 */
function oxygenTold({ world, userId, ...glance }: Glance): string[] | null {
  const { vdot } = meFigures({ world, userId, ...glance })
  if (!vdot) return null
  const { gender } = people(world).get(userId)!
  if (gender && JUDGES.test(glance.question)) {
    const [who, least, most] = USUAL_OXYGEN[gender]
    const level = Number(vdot) > most ? '偏高' : Number(vdot) < least ? '偏低' : '正常'
    return [
      `${level}，你大约是${vdot}，常跑步的${who}多在${least}到${most}。`,
      '这是按你最近最好的成绩推的，手表的数差三五点很平常。',
    ]
  }
  return [
    `按最近最好的成绩推，你大约是${vdot}。`,
    '常跑步的人，男的 45 到 55，女的 40 到 50，很常见。手表的数差三五点，当个大概。',
  ]
}

export const zoneTellers: Tellers = {
  zone: zoneTold,
  hearts: heartsTold,
  'pace-at-heart': paceAtHeartTold,
  'heart-at-pace': heartAtPaceTold,
  'own-threshold': thresholdTold,
  'own-oxygen': oxygenTold,
  'oxygen-named': oxygenNamedTold,
}
