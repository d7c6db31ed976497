import type { RunningShoe } from '../../../src/lib/api/shoes.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { dayText } from '../../figures/words.ts'
import { shoesOf } from '../../training/shoes.ts'

/** How far each pair has come, and how far it may still go */

const bare = (name: string) => name.replaceAll(/[\s·]/g, '').toLowerCase()

/** 飞马 41 by its name, 碳板 by half of it; of several the one named last, which is what the question came to */
function shoeNamed(shoes: readonly RunningShoe[], question: string): RunningShoe | undefined {
  const text = bare(question)
  const placeOf = ({ name }: RunningShoe) => {
    const whole = text.lastIndexOf(bare(name))
    const parts = name.split(/[\s·]+/).filter((part) => part.length > 1 && !/^\d+$/.test(part))
    // 那双白的
    const [colour] = /[白黑红蓝绿黄橙粉灰紫]$/.exec(name) ?? []
    const coloured = colour ? text.search(new RegExp(`${colour}(的|色|鞋|那双)`)) : -1
    // Its whole name says more than a part of it.
    return whole >= 0
      ? whole + 0.5
      : Math.max(coloured, ...parts.map((part) => text.lastIndexOf(bare(part).slice(0, 2))))
  }
  const named = shoes.filter((shoe) => placeOf(shoe) >= 0)
  return named.sort((a, b) => placeOf(b) - placeOf(a) || Number(a.retired) - Number(b.retired))[0]
}

const shoeKm = ({ name, totalKm }: RunningShoe) => `${name}（${Math.round(totalKm)}公里）`

function leftText({ retireKm, totalKm }: RunningShoe): string[] {
  if (!retireKm) return []
  const left = Math.round(retireKm - totalKm)
  return [left > 0 ? `离你定的${retireKm}公里还有${left}公里。` : `过了你定的${retireKm}公里，该退下来了。`]
}

function oneTold(shoe: RunningShoe, { question, today }: Glance): string[] {
  const { name, totalKm, retireKm, runCount, startedOn } = shoe
  const km = Math.round(totalKm)
  if (/还能|还可以|该换|要换|该退|换了吗|剩|寿命|扔|淘汰|报废|到头|磨[平没光]/.test(question) && retireKm)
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

const IS_DUE = /该换|要换|退役|退休|换鞋|到头|还能(再)?[穿跑]|扔|买新|不能[穿跑]|换了吗/
const OF_OTHERS = /(另外?|剩下|其他|其它|其余|别的|还有).{0,2}[一两几]?(双|鞋|的|呢)/

/** 另外那双呢: those that weren't talked of, first what should be replaced */
function othersTold(shoes: readonly RunningShoe[], { question, said }: Glance): string[] | null {
  if (!said || !OF_OTHERS.test(question)) return null
  const [first = ''] = said.split('\n')
  const others = shoes.filter(({ name, retired }) => !retired && !bare(first).includes(bare(name)))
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

export function shoesTold(glance: Glance): string[] {
  const { world, userId, question } = glance
  const shoes = shoesOf(world, userId)
  const others = othersTold(shoes, glance)
  if (others) return others
  // 那双跑了多少 after the one that should be replaced
  const isOfThat = /^[那这它]/.test(question) || !/鞋|双|碳板|竞速/.test(question)
  const [told = ''] = isOfThat ? (glance.said ?? '').split('\n') : []
  const named = shoeNamed(shoes, question) ?? shoeNamed(shoes, told)
  if (named) return oneTold(named, glance)
  const worn = shoes.filter(({ retired }) => !retired).sort((a, b) => b.totalKm - a.totalKm)
  const [most] = worn
  if (!most) return ['你还没有记下跑鞋。', '[做：在「个人设置」的「训练」里添加跑鞋]，公里数会自己加上去。']
  if (/几双|多少双|哪几双|哪些鞋|都有/.test(question))
    return [`在穿的有${worn.length}双：${worn.map(shoeKm).join('，')}。`]
  if (IS_DUE.test(question)) {
    const old = worn.filter(({ retireKm, totalKm }) => retireKm && totalKm >= retireKm)
    return old.length
      ? [`${old.map(shoeKm).join('、')}该换了。`, '过了你自己定的公里数。']
      : [`都还不用换，跑得最多的${shoeKm(most)}。`, ...leftText(most)]
  }
  if (/最少|最新/.test(question)) {
    const least = worn.at(-1)!
    return [`${least.name}跑得最少，${Math.round(least.totalKm)}公里。`]
  }
  return [
    `${most.name}跑得最多，${Math.round(most.totalKm)}公里。`,
    ...(worn.length > 1 ? [`其余的：${worn.slice(1).map(shoeKm).join('，')}。`] : leftText(most)),
  ]
}
