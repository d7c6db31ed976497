/*
 * Answers questions about the runner's shoes from the kilometres on each pair and the runs it is
 * linked to. shoesTold is the way in: it tries races, the last wearing, one certain run and the
 * other pairs in turn, and each of these helpers returns null to pass the question on. A pair
 * named in the question, or in the first line of what was said before, then goes to oneTold.
 * Without one the answer covers the pairs still in use. The patterns overlap, so the order of the
 * tests decides which answer is given.
 */
import type { RunningShoe } from '../../../src/lib/api/shoes.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import { activitiesOf, runOf, type Glance } from '../../figures/glance.ts'
import { daysNamed } from '../../figures/question.ts'
import { isRace } from '../../figures/which-run.ts'
import { dayText } from '../../figures/words.ts'
import { isRun } from '../../runs/activity.ts'
import { activityShoeOf, shoesOf } from '../../training/shoes.ts'
import { runMeant } from './one-run.ts'

/** How far each pair has come, and how far it may still go */

const bare = (name: string) => name.replaceAll(/[\s·]/g, '').toLowerCase()

/** So much more a whole name says than any part of it, wherever that stands */
const WHOLE = 100

/** 飞马 41 by its name, 碳板 by half of it; of several the one named last, which is what the question came to */
function shoeNamed(shoes: readonly RunningShoe[], question: string): RunningShoe | undefined {
  const text = bare(question)
  // Gives a score: -1 for a pair that isn't named, otherwise where it was last named, with WHOLE
  // added for a full name. In 飞马41和碳板 the pair 飞马 41 gets 0 + 100, and one with 碳板 as a part of
  // its name gets 5.
  const placeOf = ({ name }: RunningShoe) => {
    const whole = text.lastIndexOf(bare(name))
    // Single characters and bare numbers are left out, because a 41 in the question may be some
    // other figure.
    const parts = name.split(/[\s·]+/).filter((part) => part.length > 1 && !/^\d+$/.test(part))
    // 那双白的
    const [colour] = /[白黑红蓝绿黄橙粉灰紫]$/.exec(name) ?? []
    // The colour needs one of these words behind it, so 白天 doesn't point to a white pair.
    const coloured = colour ? text.search(new RegExp(`${colour}(的|色|鞋|那双)`)) : -1
    // Its whole name says more than a part of it.
    return whole >= 0
      ? whole + WHOLE
      : Math.max(
          coloured,
          ...parts.flatMap((part) => [
            text.lastIndexOf(bare(part).slice(0, 2)),
            text.lastIndexOf(bare(part).slice(-2)),
          ]),
        )
  }
  const named = shoes.filter((shoe) => placeOf(shoe) >= 0)
  // On equal scores a pair in use goes before a retired one. The filter above made a new array, so
  // the caller's list keeps its order.
  return named.sort((a, b) => placeOf(b) - placeOf(a) || Number(a.retired) - Number(b.retired))[0]
}

const shoeKm = ({ name, totalKm }: RunningShoe) => `${name}（${Math.round(totalKm)}公里）`

function leftText({ retireKm, totalKm }: RunningShoe): string[] {
  // Without a limit the empty list simply adds no line to the answer.
  if (!retireKm) return []
  const left = Math.round(retireKm - totalKm)
  return [left > 0 ? `离你定的${retireKm}公里还有${left}公里。` : `过了你定的${retireKm}公里，该退下来了。`]
}

const ASKS_USE = /(?:能|可以|适合|行).{0,4}(?:拿来|用来|拿去|穿着?去?)?.{0,4}(慢跑|间歇|长跑|长距离|比赛)/

/** 那双白的还能拿来平时慢跑吗 */
function useTold({ name, totalKm, retireKm }: RunningShoe, question: string): string[] | null {
  const [, use] = ASKS_USE.exec(question) ?? []
  // Null sends oneTold on to its other patterns: either no use was named, or there is no limit to
  // judge by.
  if (!use || !retireKm) return null
  const km = Math.round(totalKm)
  return totalKm >= retireKm
    ? [
        `${use}也别穿它了，${name}跑了${km}公里，过了你定的${retireKm}公里。`,
        '鞋底软了、平了，膝盖和小腿要多扛一点，留着走路穿。',
      ]
    : [`能，${name}跑了${km}公里，离你定的${retireKm}公里还有${Math.round(retireKm - totalKm)}公里。`]
}

function oneTold(shoe: RunningShoe, { question, today }: Glance): string[] {
  const { name, totalKm, retireKm, runCount, startedOn } = shoe
  const km = Math.round(totalKm)
  const use = useTold(shoe, question)
  if (use) return use
  // 按现在的量几月份换
  const months = startedOn ? daysBetween(startedOn, today) / 30.44 : 0
  // An estimate needs a limit not yet reached and more than a month of wear to take a rate from.
  // Without a start date months is 0, which fails here before anything is divided by it.
  if (
    /(几月|几个月|多久|什么时候|哪天).{0,4}(该|要)?换/.test(question) &&
    retireKm &&
    months > 1 &&
    totalKm < retireKm
  ) {
    // 400 of 600 km in 4 months is 100 km a month, so the 200 left last 2 months. At least 1 is
    // told, even when the rest rounds to 0.
    const left = Math.max(1, Math.round((retireKm - totalKm) / (totalKm / months)))
    return [
      `大概${left}个月后，${name}还能跑${Math.round(retireKm - totalKm)}公里，一个月跑${Math.round(totalKm / months)}公里。`,
      '鞋底磨平了、落地发硬，就早点换。',
    ]
  }
  // 该换 is here too, so a question about when to replace a pair that is too new for the estimate
  // above still learns how many kilometres are left.
  if (
    /还能|还可以|撑到|该换|要换|该退|换了吗|买新|该买|剩|寿命|扔|淘汰|废|到头|磨[平没光]|撑|再[跑穿]|还?新[着的]/.test(
      question,
    ) &&
    retireKm
  )
    return [
      totalKm >= retireKm
        ? `${name}该换了，跑了${km}公里，过了你定的${retireKm}公里。`
        : `${name}还能跑${Math.round(retireKm - totalKm)}公里左右，现在${km}公里。`,
      '鞋底磨平了、落地发硬，就不用等到那个数。',
    ]
  if (/什么时候|哪天|[穿买].{0,2}多久|多长时间|几个月/.test(question) && startedOn)
    return [
      `${name}从${dayText(startedOn, today)}穿起，${daysBetween(startedOn, today)}天了，跑了${km}公里。`,
    ]
  if (/几次|多少次/.test(question)) return [`${name}穿了${runCount}次，${km}公里。`]
  return [`${name}跑了${km}公里。`, ...leftText(shoe)]
}

const IS_DUE = /会不会废|该[换退]|要换|退役|退休|换鞋|到头|还能(再)?[穿跑]|扔|买新|不能[穿跑]|换了吗/
const OF_OTHERS = /(另外?|剩下|其他|其它|其余|别的|还有).{0,2}[一两几]?(双|鞋|的|呢)/

/** 另外那双呢: those that weren't talked of, first what should be replaced */
function othersTold(shoes: readonly RunningShoe[], { question, said }: Glance): string[] | null {
  if (!said || !OF_OTHERS.test(question)) return null
  const [first = ''] = said.split('\n')
  const others = shoes.filter(({ name, retired }) => !retired && !bare(first).includes(bare(name)))
  // If the filter took nothing away, no pair was named before, and there is nothing for these to
  // be the others of.
  if (!others.length || others.length === shoes.length) return null
  const isOver = ({ retireKm, totalKm }: RunningShoe) => Boolean(retireKm && totalKm >= retireKm)
  return others
    .sort((a, b) => Number(isOver(b)) - Number(isOver(a)) || b.totalKm - a.totalKm)
    .map((shoe) =>
      isOver(shoe)
        ? `${shoe.name}该换了，跑了${Math.round(shoe.totalKm)}公里，过了你定的${shoe.retireKm}公里。`
        : `${shoe.name}还不用换，跑了${Math.round(shoe.totalKm)}公里。`,
    )
}

/** 上次跑步穿的哪双, 昨天穿碳板了吗 */
function wornTold(shoes: readonly RunningShoe[], glance: Glance): string[] | null {
  const { world, userId, question, today } = glance
  const isOfRun =
    /比赛|上一?[次场]|那[次场天]|刚才|最[近后]一次/.test(question) ||
    daysNamed(question, today, 'past').length > 0
  // How often, how long and whether a pair will do are also asked with 穿, so they are turned away
  // before a run is picked.
  const run =
    isOfRun && /穿/.test(question) && !/几次|多少|多久|什么时候|[行能可合]/.test(question)
      ? runMeant(glance)
      : null
  if (!run) return null
  const { shoeId } = activityShoeOf(world, userId, run.activity)
  const worn = shoes.find(({ id }) => id === shoeId)
  const when = `${dayText(run.day, today)}的${run.entry.name}`
  // This covers a run without a pair as well as one whose pair isn't in the list.
  if (!worn) return [`${when}没有记下穿的哪双。`, '[做：打开那次跑步，选上鞋]，公里数就会算进去。']
  const named = /哪|什么/.test(question) ? undefined : shoeNamed(shoes, question)
  // Naming a pair makes it a yes-or-no question; with 哪 or 什么 nothing is compared and the answer
  // opens with the run.
  const verdict = named ? (named === worn ? '对，' : '没有，') : ''
  return [`${verdict}${when}穿的是${worn.name}。`, `这双跑了${Math.round(worn.totalKm)}公里。`]
}

/**
 * 上次穿的哪双 asks for the pair and not the day, so the look-ahead refuses it and wornTold can answer;
 * 上次穿是哪天 passes.
 */
const ASKS_LAST = /(上一?次|最[近后](一次)?)穿(?!的?(是)?(哪(?!天)|什么(?!时候)|啥(?!时候)))/
/** 碳板上次穿是哪天, or the pair that was just talked of */
function lastWornTold(shoes: readonly RunningShoe[], glance: Glance): string[] | null {
  const { world, userId, question, said, today } = glance
  const shoe = shoeNamed(shoes, question) ?? shoeNamed(shoes, (said ?? '').split('\n')[0]!)
  if (!shoe || !ASKS_LAST.test(question)) return null
  // Taking the last one counts on the activities being in order of time, oldest first.
  const last = activitiesOf(glance)
    .filter((one) => isRun(one) && activityShoeOf(world, userId, one).shoeId === shoe.id)
    .at(-1)
  if (!last) return [`${shoe.name}最近没有穿过的记录。`]
  const { day, entry } = runOf(last)
  return [`${dayText(day, today)}，穿${shoe.name}跑的${entry.name}。`]
}

/** 这双碳板跑过几场比赛 */
function racedTold(shoes: readonly RunningShoe[], glance: Glance): string[] | null {
  if (!/几场|多少场|几次(比赛|马拉松|半马|全马)/.test(glance.question)) return null
  const races = activitiesOf(glance).filter(isRun).map(runOf).filter(isRace)
  const wornIn = (shoe: RunningShoe) =>
    races.filter(({ activity }) => activityShoeOf(glance.world, glance.userId, activity).shoeId === shoe.id)
  // With no pair named, the one worn in the most races is meant, and the farther run of two
  // equals. The copy keeps the sort from reordering the caller's list.
  const shoe =
    shoeNamed(shoes, glance.question) ??
    [...shoes].sort((a, b) => wornIn(b).length - wornIn(a).length || b.totalKm - a.totalKm)[0]
  if (!shoe) return null
  const own = wornIn(shoe)
  const last = own.at(-1)
  return last
    ? [
        `${own.length}场，${shoe.name}最近一场是${dayText(last.day, glance.today)}的${last.entry.name}。`,
        '没记下穿哪双的比赛数不进去。',
      ]
    : [`${shoe.name}没有穿着比过赛的记录。`]
}

export function shoesTold(glance: Glance): string[] {
  const { world, userId, question } = glance
  const shoes = shoesOf(world, userId)
  const raced = racedTold(shoes, glance)
  if (raced) return raced
  const lastWorn = lastWornTold(shoes, glance)
  if (lastWorn) return lastWorn
  const worn = wornTold(shoes, glance)
  if (worn) return worn
  const others = othersTold(shoes, glance)
  if (others) return others
  // 那双跑了多少 after the one that should be replaced
  const isOfThat = /^[那这它]|[那这]双/.test(question) || !/鞋|双|碳板|竞速/.test(question)
  // Only a question that points back, or doesn't mention shoes, may borrow its pair from what was
  // said. Otherwise 我有几双鞋 would be answered for the one pair just talked of.
  const [told = ''] = isOfThat ? (glance.said ?? '').split('\n') : []
  const named = shoeNamed(shoes, question) ?? shoeNamed(shoes, told)
  if (named) return oneTold(named, glance)
  // Farthest first: most, the last element as the least run and slice(1) as the rest all depend on
  // this order.
  const current = shoes.filter(({ retired }) => !retired).sort((a, b) => b.totalKm - a.totalKm)
  const [most] = current
  // Past this point at least one pair is in use, which is what the non-null marks on newest and
  // least rest on.
  if (!most) return ['你还没有记下跑鞋。', '[做：在「个人设置」的「训练」里添加跑鞋]，公里数会自己加上去。']
  const retired = shoes.filter((shoe) => shoe.retired)
  if (/退役了?的|以前的鞋|旧鞋/.test(question) && retired.length)
    return [`退役的有${retired.length}双：${retired.map(shoeKm).join('，')}。`]
  // A pair without a start date sorts last, so it is the newest only when no pair has a date.
  const [newest] = [...current].sort((a, b) => (b.startedOn ?? '').localeCompare(a.startedOn ?? ''))
  if (/(上次|上回|最近一次)换鞋/.test(question))
    return [
      `${newest!.startedOn ? dayText(newest!.startedOn, glance.today) : '不知道哪天'}，换上的是${newest!.name}。`,
    ]
  if (/疼|磨脚|起泡/.test(question))
    return [
      '哪双穿了就疼，记录里对不出来，没有哪次写了是鞋的事。',
      '[做：下次疼了，在那次跑步里记上]，几次以后就看得出来。',
    ]
  if (/几双|多少双|哪几双|哪些鞋|都有/.test(question))
    return [`在穿的有${current.length}双：${current.map(shoeKm).join('，')}。`]
  // 我的跑鞋还能跑多少公里
  if (/还能.{0,3}[跑穿].{0,3}(多少|多久|几)|寿命/.test(question)) {
    // The default pair leads if it has a limit, otherwise the one with the most kilometres.
    const next = current.find(({ defaultShoe, retireKm }) => defaultShoe && retireKm) ?? most
    // Only the first line of each answer is taken, which leaves out the advice that would repeat
    // from pair to pair.
    return [
      oneTold(next, glance)[0]!,
      ...current.filter((shoe) => shoe !== next).map((shoe) => oneTold(shoe, glance)[0]!),
    ]
  }
  if (IS_DUE.test(question)) {
    // A pair without a limit can't be due, so it ends up among the good ones.
    const old = current.filter(({ retireKm, totalKm }) => retireKm && totalKm >= retireKm)
    const good = current.filter((shoe) => !old.includes(shoe))
    return old.length
      ? [
          `${old.map(shoeKm).join('、')}该换了，过了你自己定的公里数。`,
          ...(good.length ? [`${good.map(shoeKm).join('、')}还能穿。`] : []),
        ]
      : [`都还不用换，跑得最多的${shoeKm(most)}。`, ...leftText(most)]
  }
  if (/最新|新鞋|新买|刚买/.test(question)) return oneTold(newest!, glance)
  if (/最少/.test(question)) {
    const least = current.at(-1)!
    return [`${least.name}跑得最少，${Math.round(least.totalKm)}公里。`]
  }
  // With a single pair the second line tells what is left of its limit, as there are no others to
  // list.
  return [
    `${most.name}跑得最多，${Math.round(most.totalKm)}公里。`,
    ...(current.length > 1 ? [`其余的：${current.slice(1).map(shoeKm).join('，')}。`] : leftText(most)),
  ]
}
