import { linearScale } from '@/charts/plot/scale'
import { paceText } from '@/training/quantities'
import { zoneCssVar } from '@/training/workout/zone-names'
import { numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** What each intensity is good for, and the runner's paces for it. A larger pace is a slower one. */

const NAMES = ['恢复强度', '有氧基础', '阈值强度', '临界速度', '最大摄氧量', '重复跑', '冲刺']

const USES: Readonly<Record<string, string>> = {
  Z1: '恢复，几乎不攒疲劳',
  Z2: '心肺与脂肪供能，跑量主体',
  Z3: '节奏跑、阈值课',
  Z3_AER: '长距离、马拉松配速',
  Z3_ANA: '节奏跑、阈值课',
  Z4: '长间歇，耐乳酸',
  Z5: '3–5 分钟间歇',
  Z6: '速度与跑姿',
  Z7: '激活神经肌肉',
}

interface Band {
  key: string
  zone: string
  name: string
  /** Seconds per kilometre. With only `fast` the band is everything faster, with only `slow` everything slower. */
  fast?: number
  slow?: number
}

const bandsIn = (data: Fields): Band[] =>
  recordsIn(data.paceBands)
    .map(({ key, zone, name, fast, slow }) => ({
      key: textIn(key),
      zone: textIn(zone),
      name: textIn(name),
      fast: numberIn(fast),
      slow: numberIn(slow),
    }))
    .filter(({ name }) => name)

function bandText({ fast, slow }: Band): string {
  const text = paceText([slow, fast])
  if (!text || (fast && slow)) return text
  return `${fast ? '快于' : '慢于'} ${text}`
}

const NARROWEST = 3

/** Start and width of each band's bar, in per cent. Slow paces are on the left. */
function barsOf(bands: readonly Band[]) {
  const paces = bands.flatMap(({ fast, slow }) => [fast, slow].filter((pace) => pace !== undefined))
  const [fastest, slowest] = [Math.min(...paces), Math.max(...paces)]
  const margin = Math.max(10, (slowest - fastest) * 0.08)
  const positionOf = linearScale(slowest + margin, fastest - margin, 0, 100)
  return bands.map(({ fast, slow }) => {
    const isOpen = fast === undefined || slow === undefined
    const left = isOpen ? (fast === undefined ? 0 : positionOf(fast)) : positionOf(slow)
    const right = isOpen ? (slow === undefined ? 100 : positionOf(slow)) : positionOf(fast)
    return { left, width: Math.max(NARROWEST, right - left) }
  })
}

/** One row for each of the runner's own bands or, without any, for each usual intensity */
export function zoneRows(data: Fields) {
  const own = bandsIn(data)
  const bars = barsOf(own)
  const bands = own.length ? own : NAMES.map((name, index) => ({ key: `Z${index + 1}`, zone: '', name }))
  return bands.map((band, index) => ({
    key: band.key || band.zone || band.name,
    name: band.name,
    use: USES[band.key] ?? USES[band.zone] ?? '',
    /** A variable of the theme */
    color: zoneCssVar(band.zone || band.key),
    pace: bandText(band),
    bar: bars[index],
  }))
}
