import { quantityText } from '../../../../src/training/quantities.ts'
import { bodySituations, injuryFigures } from '../../../figures/body.ts'
import type { Glance } from '../../../figures/glance.ts'
import { spaced } from '../../../figures/words.ts'
import { kmText } from '../records.ts'
import { daysMeantTold } from './days.ts'
import { inHours, minutesOf } from './facts.ts'
import { dueOfDay } from './in-words.ts'
import { duesMeant, hasPlan, runMeant } from './meant.ts'
import { heartTold, hourTold, howTold, OF_STRIDES, paceTold, timeTold, whyTold } from './session.ts'
import { sessionDayBefore } from './times.ts'

/** Whoever is hurt runs less than what stands there. */
function muchTold(glance: Glance): string[] | null {
  const session = runMeant(glance)?.session
  const km = session?.km
  // A draft has made it shorter already.
  if (km && glance.drafted && session.plan.id === 0) return [`${kmText(km)}，草案里是这么排的，疼了就收。`]
  return km && bodySituations.injured(glance)
    ? [`${kmText(km)}，${injuryFigures(glance).site}没好，先跑一半就回。`]
    : daysMeantTold(glance)
}

/** 几组, 几趟 */
function setsTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  const [, strides] = /\+ (\d+ × 1\d\d 米)/.exec(due?.session.name ?? '') ?? []
  if (strides) return [`慢跑不分组，末尾放开跑 ${strides}。`]
  const [first] = due?.session.facts.reps ?? []
  const [step] = first?.steps ?? []
  return first && step ? [`${first.count}组，每组${quantityText(step)}，${dueOfDay(due!, glance)}。`] : null
}

const WITHOUT_DRINK = 60
const WITHOUT_GELS = 90
/** 中间要补给吗: as long as it lasts for this very runner, who runs half of it while hurt */
function suppliesTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  const minutes = due?.session.isRun ? minutesOf(due) : 0
  if (!minutes) return null
  const which = dueOfDay(due!, glance)
  if (minutes <= WITHOUT_DRINK) return [`不用，${which}大约${inHours(minutes)}，跑完再喝水就行。`]
  if (minutes <= WITHOUT_GELS) return [`带一瓶水就够，${which}大约${inHours(minutes)}，用不上胶。`]
  return bodySituations.injured(glance) && minutes / 2 <= WITHOUT_GELS
    ? [
        `带一瓶水就够，${injuryFigures(glance).site}没好，${which}只跑一半。`,
        `跑满要${inHours(minutes)}，那才要吃胶：第 30 分钟第一支，之后每半小时一支。`,
      ]
    : [`要，${which}大约${inHours(minutes)}，每半小时一支胶，配两口水。`, '第 30 分钟吃第一支，别等饿。']
}

/** 太长了吧, 能不能跑 20: as long as one likes, and half of it for whoever is hurt */
function lessTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  if (!due?.session.km || !bodySituations.injured(glance)) return null
  const half = Math.max(1, Math.round(due.session.km / 2))
  return [
    `行，${injuryFigures(glance).site}没好，本来最多也就跑一半，${half} 公里就回。`,
    '想写进课表，[做：说一句「短一点」]，我拟给你看。',
  ]
}

/** 会不会太多: for whoever is hurt it is. */
function tooMuchTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  if (!due?.session.km || !bodySituations.injured(glance)) return null
  const half = `${Math.max(1, Math.round(due.session.km / 2))} 公里`
  return [
    `对现在的${injuryFigures(glance).site}太多，${dueOfDay(due, glance)}最多慢跑一半，${half}就回。`,
    '疼过 3 分就停，少掉的不用补。',
  ]
}

/** 没有坡怎么办: whoever is hurt does without. */
const flatTold = (glance: Glance): string[] | null =>
  bodySituations.injured(glance)
    ? [
        `正好换成平路慢跑，${injuryFigures(glance).site}没好，坡先放着。`,
        '想写进课表，[做：说一句「换成慢跑」]。',
      ]
    : null

/** What is asked next of the session that he has just named, and what holds where that has none of it */
const SIDES: Record<
  string,
  [question: string, tell: (glance: Glance) => string[] | null, otherwise: string]
> = {
  pace: ['配速', paceTold, '能整句说话的速度，觉得喘就再慢一点。'],
  heart: ['心率', heartTold, '不用看心率，能整句说话就对。'],
  warmup: ['热身', howTold, '不用另外热身，开头跑慢点就是。'],
  rest: ['中间歇多久', howTold, '中间不用歇，一口气慢慢跑完；喘了就走一分钟。'],
  time: ['多久', timeTold, '半小时上下。'],
  end: ['几点跑完', timeTold, '出门半小时后就能回来。'],
  hour: ['几点', hourTold, '几点跑你自己定，离睡觉留出两小时就行。'],
  sets: ['几组', setsTold, '不分组，一口气慢慢跑完。'],
  much: ['多少公里', muchTold, '一次 20 到 40 分钟就够，三公里也算数。'],
  less: ['多少公里', lessTold, '行，跑到你有时间、有力气的地方就收，少的不补。'],
  tooMuch: ['多少公里', tooMuchTold, '按你平时的量一点点加上去的，嫌多就说一句「量减一点」，我改给你看。'],
  flat: [
    '坡',
    flatTold,
    '跑步机调 5%、天桥或者车库坡道都行；都没有，就平路快跑 1 分钟、慢跑 2 分钟，趟数照旧。',
  ],
  how: ['怎么跑', howTold, '慢慢跑，能整句说话就对。'],
  supplies: ['补给', suppliesTold, '一小时以内不用，更长的带一瓶水，15 到 20 分钟喝两口。'],
  why: ['为什么', whyTold, '累的课要两天左右才缓过来，隔着慢的日子，快的才跑得动。'],
  before: ['前一天', daysMeantTold, '前一天慢跑半小时或者歇着，早睡。'],
  after: ['第二天', daysMeantTold, '第二天只慢跑或者歇，腿不沉了再上快的。'],
}

/** Where his last answer named none, the session of the question that is talked of */
function saidOf(glance: Glance): string | null {
  const [due] = sessionDayBefore(glance) ? [] : duesMeant(glance)
  return due ? dueOfDay(due, glance) : glance.said
}

/** Only what is asked for is reckoned. */
export function sessionFigures(glance: Glance): Record<string, string> {
  const figures = {}
  // 那 100 米跑多快 is of these alone.
  const [part = ''] = OF_STRIDES.exec(glance.question) ?? []
  for (const [name, [question, tell, otherwise]] of Object.entries(SIDES))
    Object.defineProperty(figures, name, {
      get: () =>
        (
          (hasPlan(glance) ? tell({ ...glance, question: part + question, said: saidOf(glance) }) : null) ?? [
            otherwise,
          ]
        )
          .map(spaced)
          .join('\n\n'),
    })
  return figures
}
