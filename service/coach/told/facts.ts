import { daysBetween } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { profileFormOf } from '../../../src/profile/form.ts'
import type { RunningShoe } from '../../../src/lib/api/shoes.ts'
import { forecastOver, worth } from '../../figures/ability.ts'
import { openInjuries } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { nextRace } from '../../figures/races.ts'
import { dayText } from '../../figures/words.ts'
import { recoveryOf } from '../../body/recovery.ts'
import { injuriesOf, injuryDays } from '../../body/injuries.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { shoesOf } from '../../training/shoes.ts'
import { figure } from '../figures.ts'

/** What stands about the runner himself: the profile, the next race, the shoes, last night, how long it has hurt */

const ASKS =
  /^我的?.{2,6}$|吗|睡得怎么样|多少|几|来着|忘了|是什么时候|哪|多[大高重久]|查一下|没错吧|对吧|对不对|呢|是[?？]*$/
const COUNSEL =
  /应该|该|怎么(?!样)|如何|正常|合适|才|标准|能不能|要不要|影响|提高|降|减|算|换成|改成|会不会|一般(?!多少)|跑的时候|训练时|配速(跑|练)|能.{0,3}跑|可以跑|\d(斤|公斤|kg)/

// ---- The profile ----

type Form = ReturnType<typeof profileFormOf>
const pace = (text: string | null | undefined) => text && `${text}/公里`

const FACTS: [
  asked: RegExp,
  name: string,
  valueOf: (form: Form, glance: Glance) => unknown,
  unit: string,
  more?: string,
][] = [
  [
    /最大心率|最高心率(?!.*(次|天))/,
    '最大心率',
    (form) => form.maxHeartRate,
    '',
    '比赛冲刺时手表记到过更高的，就改成那个。',
  ],
  [
    /静息心率|安静心率/,
    '静息心率',
    (form) => form.restingHeartRate,
    '',
    '早上醒来比它高出七八下，那天就跑轻一点。',
  ],
  [/阈值?心率|乳酸阈?值?.*心率/, '阈值心率', (form) => form.lactateThresholdHeartRate, ''],
  [
    /阈值?(配速|是|多少|呢)|乳酸阈?值?(配速|是|多少|呢)/,
    '阈值配速',
    (form) => pace(form.lactateThresholdPace),
    '',
    '全力的话，这个速度能撑一小时左右。',
  ],
  [/体重/, '体重', (form) => form.weightKg, '公斤'],
  [/身高/, '身高', (form) => form.heightCm, '厘米'],
  [/跑力|VDOT|最大摄氧/i, '跑力', (_, glance) => worth(glance)?.vdot, '', '它是按你最近最好的成绩折出来的。'],
]

function profileTold(glance: Glance): string[] | null {
  const found = FACTS.find(([asked]) => asked.test(glance.question))
  if (!found) return null
  const [, name, valueOf, unit, more] = found
  const value = valueOf(profileFormOf(profileOf(glance.world, glance.userId), glance.today), glance)
  if (!value) return [`你的${name}还没有记录。`, `[做：打开菜单里的「训练档案」填上]，我答你的时候就按它来。`]
  return [`你的${name}是${String(value)}${unit}。`, ...(more ? [more] : [])]
}

// ---- The race ----

function raceTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const race = nextRace(glance)
  if (!race || /长距离|间歇|力量|团课|强度/.test(question)) return null
  const isGoal = /目标(成绩|时间|配速)?(是|呢|多少|定)|(我的|比赛|马拉松|半马)目标/.test(question)
  const isDate =
    /还有(多少|几)天|(有|没有).{0,4}比赛(吗|没有?)?[?？]*$|(比赛|马拉松|半马|全马|春季|下一?场).{0,8}(是|在)?(哪天|几号|几月|什么时候|哪一天|多少天|几天|多久|几周)|(离|距离?|还有|还剩).{0,6}(比赛|马拉松|半马|全马)/.test(
      question,
    )
  const { name, days, wanted, km } = race
  if (isGoal && wanted) {
    const forecast = forecastOver(glance, km)
    return [
      `${name}的目标是${formatClockDuration(wanted)}。`,
      ...(forecast ? [`按最近的成绩能跑${formatClockDuration(forecast)}。想改，说一句「目标改成…」。`] : []),
    ]
  }
  const isAnother =
    /(?<!春季|夏季|冬季|全程|半程|场)(马拉松)/.test(question) &&
    /[上北广杭厦无成武南重][海京州门锡都汉庆]?(?=马拉松)/.test(question)
  if (!isDate || isAnother || /跑了|跑过|上次|第一次|去年|几公里|多久(能|可以|换)/.test(question)) return null
  return [
    `${name}在${dayText(race.date, today)}，还有${days}天。`,
    ...(days > 21 ? ['[做：最后一次最长的跑，放在赛前三周]。'] : []),
  ]
}

// ---- Shoes ----

const bare = (name: string) => name.replaceAll(/[\s·]/g, '').toLowerCase()

/** 飞马 41 by its name, 碳板 by half of it */
function shoeNamed(shoes: readonly RunningShoe[], question: string): RunningShoe | undefined {
  const text = bare(question)
  const inUse = [...shoes].sort((a, b) => Number(a.retired) - Number(b.retired))
  return (
    inUse.find(({ name }) => text.includes(bare(name))) ??
    inUse.find(({ name }) =>
      name.split(/[\s·]+/).some((part) => part.length > 1 && text.includes(bare(part).slice(0, 2))),
    )
  )
}

const shoeKm = ({ name, totalKm }: RunningShoe) => `${name}（${Math.round(totalKm)}公里）`

function shoesTold({ world, userId, question }: Glance): string[] | null {
  const shoes = shoesOf(world, userId)
  const named = shoeNamed(shoes, question)
  if (!/鞋/.test(question) && !named) return null
  if (
    !/公里|几双|多少双|哪双|里程|跑了多少|跑了多远|还能(穿|跑)|该换|要换/.test(question) ||
    (!named && /跑多少公里(该|要|换)|多久|该换|要换|还能/.test(question))
  )
    return null
  const worn = shoes.filter(({ retired }) => !retired).sort((a, b) => b.totalKm - a.totalKm)
  if (!worn.length)
    return ['你还没有记下跑鞋。', '[做：在「个人设置」的「训练」里添加跑鞋]，公里数会自己加上去。']
  if (named) {
    const { name, retireKm, totalKm } = named
    const isOld = retireKm && totalKm >= retireKm
    return [
      `${name}跑了${Math.round(totalKm)}公里。`,
      ...(retireKm
        ? [
            isOld
              ? `过了你定的${retireKm}公里，该退下来了。`
              : `离你定的${retireKm}公里还有${Math.round(retireKm - totalKm)}公里。`,
          ]
        : []),
    ]
  }
  if (/几双|多少双/.test(question)) return [`在穿的有${worn.length}双：${worn.map(shoeKm).join('，')}。`]
  return [
    `${worn[0]!.name}跑得最多，${Math.round(worn[0]!.totalKm)}公里。`,
    `其余的：${worn.slice(1).map(shoeKm).join('，') || '没有'}。`,
  ]
}

// ---- Sleep, injuries ----

function sleepTold(glance: Glance): string[] | null {
  if (!/睡了?(多久|多长|多少|几个?小时)|睡眠(多少|时长|几|怎么样)|睡得怎么样/.test(glance.question))
    return null
  const [last, usual] = ['sleep.last', 'sleep.usual'].map((name) => figure(glance, name))
  return last
    ? [`昨晚睡了${last}小时，你平时是${usual}小时。`]
    : ['昨晚的睡眠还没有传过来。', '[做：戴着表睡，早上跟手机同步一次]，我就看得到。']
}

const hoursText = (hours: number) => {
  const minutes = Math.round(hours * 60)
  return `${Math.floor(minutes / 60)}小时${minutes % 60 ? `${minutes % 60}分` : ''}`
}

/** 昨晚睡了多久 HRV 正常不: what was measured, beside what is usual */
function nightTold({ question, world, userId, today }: Glance): string[] | null {
  const wanted = [
    ['sleep', /昨晚.{0,4}睡了?(多久|多长|多少|几)/, '昨晚睡了'],
    ['hrv', /hrv|心率变异/i, 'HRV 是 '],
    ['resting-heart-rate', /(昨晚|今早|今天|早上).{0,4}静息心率/, '静息心率'],
  ] as const
  const told = wanted.flatMap(([key, asked, name]) => {
    const metric = recoveryOf(world, userId).recovery.find((one) => one.key === key)
    if (!asked.test(question) || !metric?.latest || metric.latestDate !== today) return []
    const { latest, low, high, state } = metric
    const value = key === 'sleep' ? hoursText(latest) : String(Math.round(latest))
    const usual = low && high ? `，你平常在${low}到${high}${key === 'sleep' ? '小时' : ''}之间` : ''
    return [`${name}${value}${usual}${state === 'IN_RANGE' ? '，正常' : ''}。`]
  })
  return told.length ? told : null
}

/** A pair that the question names, and whether it is worn out */
function wornTold(glance: Glance): string[] | null {
  const { world, userId, question } = glance
  return shoeNamed(shoesOf(world, userId), question) && /跑了(多少|几)|还能(穿|跑)|该换|要换/.test(question)
    ? shoesTold(glance)
    : null
}

function injuryTold(glance: Glance): string[] | null {
  const { question, world, today, userId } = glance
  const [scored] = openInjuries(glance)
  if (scored?.painScore && /(现在|最近|上次|记的?).{0,8}(几分|多疼)/.test(question))
    return [
      `${scored.bodySite.split(' · ')[0]}最近记的是疼${scored.painScore}分。`,
      '[做：今天疼几分，告诉我]，我记上。',
    ]
  if (
    /(受伤|伤过|伤病|伤了)(了|过)?.{0,4}(几|多少)次|(几|多少)次(伤|受伤)|哪一?[年个].{0,6}(受伤|伤)|受过伤吗|有没有受过?伤/.test(
      question,
    )
  ) {
    const all = injuriesOf(world, userId)
    const list = all.map(
      ({ bodySite, startedOn }) => `${dayText(startedOn, today)}的${bodySite.split(' · ')[0]}`,
    )
    return all.length
      ? [`伤病记录里一共${all.length}次：${list.join('、')}。`, '没记下来的我数不到。']
      : ['伤病记录里一次都没有。', '没记下来的我数不到。']
  }
  if (
    !/(疼|伤|不舒服).{0,3}(多久了|多少天了?|几天了|多长时间了?)|(什么时候|哪天)(开始)?(疼|伤|受伤)|伤(了)?(多久|几天)/.test(
      question,
    ) ||
    /能|可以|会/.test(question)
  )
    return null
  const [worst] = openInjuries(glance)
  if (!worst) return ['伤病记录里现在没有没好的伤。']
  const site = worst.bodySite.split(' · ')[0]
  const since = daysBetween(worst.startedOn, today)
  return [
    `${site}从${dayText(worst.startedOn, today)}起，${injuryDays(world, { ...worst, recoveredOn: today })}天了。`,
    since > 20
      ? '三周了还不见轻，[做：去看运动医学科]。'
      : '[做：每天早上下床走几步，记一下疼几分]，连着三天轻下来再加。',
  ]
}

// ---- All of them ----

/** Null where it asks for none of these */
export function factTold(glance: Glance): string[] | null {
  const { question } = glance
  if (!ASKS.test(question)) return null
  if (/够[^，,。]{0,10}[跑练]/.test(question)) return null
  const shown = nightTold(glance) ?? wornTold(glance)
  if (shown || COUNSEL.test(question)) return shown
  return (
    injuryTold(glance) ?? sleepTold(glance) ?? shoesTold(glance) ?? raceTold(glance) ?? profileTold(glance)
  )
}
