import type { DateKey } from '../../../src/lib/time.ts'
import { periodsIn } from '../../figures/periods.ts'
import { normalizeQuestion } from './plain.ts'

/**
 * The shape of a question has letters in place of periods, distances, names and the like. 9月跑了多少公里 and 去年跑了多少公里 have
 * the same shape.
 */

const SIGNS: [named: RegExp, sign: string][] = [
  [/\d+(\.\d+)?(多|来|几)?公里|\d{3,5}米|半马|全马|马拉松/g, 'K'],
  [
    /\d+分半?配速|\d+[:：]\d\d([:：]\d\d)?|\d+个?(多|半)?(小时|分钟)(半|\d+分?)?|\d+分\d+秒?|破[二三四五\d]/g,
    'T',
  ],
  [/长距离|长跑|(?<!组)间歇|重复跑|节奏跑|轻松跑|慢跑|恢复跑|有氧跑|坡跑|强度课|力量课?/g, 'S'],
  [/骑车|骑行|游泳|跑步/g, 'R'],
  [/\d+/g, 'N'],
]

/** Punctuation, and words that don't change the question */
const SAID_ALONG = /[\s\p{P}]|我?也?没有?怀孕|[啊呀呢吧嘛哈哦诶哎啦哇噢](?=[\s\p{P}]|$)/gu

export function shapeOf(text: string, today: DateKey, names: readonly string[] = []): string {
  let shape = normalizeQuestion(text).toLowerCase().replaceAll(SAID_ALONG, '')
  for (const { at, end, from } of periodsIn(shape, today).reverse())
    if (!shape.startsWith('今天', at))
      shape = `${shape.slice(0, at)}${from > today ? 'F' : 'D'}${shape.slice(end)}`
  for (const name of names) shape = shape.replaceAll(name, 'P')
  for (const [named, sign] of SIGNS) shape = shape.replaceAll(named, sign)
  return shape
}
