/*
 * Turns the heart-rate trend of easy runs into a scatter chart with two fitted lines, a short
 * story and a guide. Everything comes from one easyHeartTrend result, and without it there is no
 * picture. The difference between the earlier and the later five weeks steers figures, headline
 * and conclusion together. Both lines share one slope, so the gap between them is the same at each
 * pace.
 */
import { formatClock } from '../../../src/lib/durations.ts'
import { easyHeartTrend, hasChanged } from '../../figures/easy-heart.ts'
import type { ChartPicture } from '../index.ts'

/** The heart rate at the same pace, over ten weeks of easy runs */
export default {
  chart: 'easy_heart_rate',
  draw(glance) {
    const heart = easyHeartTrend(glance)
    if (!heart) return null
    const { runs, pace, slope, before, now } = heart
    // Zero stands for a difference that hasChanged doesn't count, and the texts and figures below
    // test it for truthiness. A small difference therefore reads as unchanged everywhere.
    const change = hasChanged(heart) ? heart.change : 0
    const paces = runs.map(({ entry }) => entry.paceSecondsPerKm!)
    const [fastest, slowest] = [Math.min(...paces), Math.max(...paces)]
    // `beats` is the heart rate at `pace`, and the slope carries it to both ends of the paces
    // shown. With pace 360, slope -0.2 and 150 beats, a fastest pace of 330 gives 150 + 6 = 156.
    const lineThrough = (beats: number, label: string) => ({
      kind: 'fit_line',
      label,
      x1: fastest,
      y1: beats + slope * (fastest - pace),
      x2: slowest,
      y2: beats + slope * (slowest - pace),
    })
    const clock = formatClock(pace)
    // An unchanged heart rate isn't lower either, so it ends in 'refutes' just as a higher one
    // does.
    const isLower = change < 0
    const verdict = change
      ? `同样的配速，心率${isLower ? '少' : '多'} ${Math.abs(change)} 下`
      : '同样的配速，心率没变'
    // The story points at annotations by position and at figures by key, so the earlier line must
    // stay first and the key 'change' must exist in both cases.
    return {
      title: '配速与心率',
      figures: [
        change
          ? { key: 'change', label: '同样配速的心率', value: now - before, format: 'signed', unit: 'bpm' }
          : { key: 'change', label: '同样配速的心率', value: now, unit: 'bpm' },
        { key: 'pace', label: '比的是这个配速', value: pace, format: 'pace' },
        { key: 'runs', label: '平路轻松跑', value: runs.length, unit: '次' },
      ],
      charts: [
        {
          chartKey: 'training-chart-easy-heart-rate',
          chartType: 'scatter',
          xField: 'paceSecPerKm',
          yFields: ['avgBpm'],
          series: runs.map(({ day, entry }) => ({
            date: day,
            activityId: String(entry.id),
            values: { paceSecPerKm: entry.paceSecondsPerKm, avgBpm: entry.heartRate },
          })),
          annotations: [lineThrough(before, '前五周'), lineThrough(now, '近五周')],
        },
      ],
      story: {
        headline: verdict,
        verdict: isLower ? 'supports' : 'refutes',
        beats: [
          { kind: 'draw', caption: '一个点是一次平路的轻松跑，颜色越深，日期越近。' },
          {
            kind: 'focus',
            target: 'annotation:0',
            caption: `前五周，${clock} 的配速心率 ${Math.round(before)}。`,
          },
          {
            kind: 'compare',
            target: 'annotation:1',
            caption: `近五周，还是 ${clock}，心率 ${Math.round(now)}。`,
          },
          {
            kind: 'reveal',
            target: 'figure:change',
            caption: change ? `差了 ${Math.abs(change)} 下。` : '差不到两下，不算变化。',
          },
        ],
        chain: [
          { role: 'question', label: '想知道', text: '心率降了没有' },
          { role: 'clarify', label: '怎么比', text: '同样的配速，只比平路' },
          { role: 'hypothesis', label: '猜', text: '练出了效果，心率会低' },
          { role: 'evidence', label: '看', text: `十周里的 ${runs.length} 次` },
          { role: 'conclusion', label: '结果', text: isLower ? '低了' : '没有低' },
        ],
      },
      guide: {
        findings: [
          { label: `${clock} 的心率`, text: `前五周 ${Math.round(before)}，近五周 ${Math.round(now)}` },
        ],
        method: '只算爬升少、有心率的轻松跑。两条线一样斜，中间差的就是心率的变化。',
        caveats: ['天热、没睡好，心率也会高几下。'],
      },
    }
  },
} satisfies ChartPicture
