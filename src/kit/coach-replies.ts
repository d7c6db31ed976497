/*
 * Holds fixed coach replies together with the tool results and the book source they quote. The
 * figures are tied across the constants: laps of 228 to 238 seconds reappear as 3:48 to 3:58 in
 * the 间歇 reply, and the load ratio 1.35 in 短答. `LONG_REPLY` takes 长信 and 间歇 by turns, so an edit
 * to either changes it 22 times over.
 */
import type { MessageSource } from '@/lib/api/coach'

/** Sample answers of the coach, with what his tools read for them */

const reps = {
  summary: { id: 1, name: '6 × 1000 米' },
  laps: [228, 231, 233, 232, 236, 238].map((pace, index) => ({
    index: index + 1,
    durationSeconds: pace,
    paceSecPerKm: pace,
    avgBpm: 166 + index * 2,
  })),
}
/**
 * `content` is a JSON string, not an object. A lap is 1000 m, so one number serves as both
 * duration and pace; heart rate rises by 2 from 166, which gives 176 for lap 6.
 */
export const TOOL_MESSAGES = [
  { role: 'tool', toolName: 'getTrainingActivityDetail', content: JSON.stringify(reps) },
  {
    role: 'tool',
    toolName: 'getTrainingLoadTrend',
    content: JSON.stringify({ days: [{ date: '2026-12-23', loadRatio: 1.35 }] }),
  },
] as const

/**
 * `cite` joins book and place into 《组与组之间》，第 2 章 最后一组定成败, the same words that follow 资料： in the 间歇
 * reply. Change both together.
 */
const source = (book: string, place: string, digest: string): MessageSource => ({
  key: null,
  cite: `《${book}》，${place}`,
  title: book,
  locator: place,
  sourceType: '书籍',
  planExample: false,
  digest,
  docTitle: null,
  sourceLine: null,
  libraryDelisted: null,
})
export const SAMPLE_SOURCES = [
  source(
    '组与组之间',
    '第 2 章 最后一组定成败',
    '间歇课的配速，以最后一组还能跑出来为准。第一组冲快三五秒，后面每组都要还，最高摄氧量附近待的时间反而变短。\n\n跑得好的一堂课，每组相差两三秒以内，跑完觉得还能再来一组，但不想来。',
  ),
]

/**
 * The order of the keys matters: `longConversation` picks replies by position and uses the first
 * three.
 */
export const SAMPLE_REPLIES = {
  短答: `先歇两天，周四再跑。

负荷比 1.35，这周堆得快了。跑的时候膝盖疼不超过 3 分，第二天早上也没更疼，下次才多跑一点。

[停：疼到 4 分就走回家]，下次退一步重来。`,

  间歇: `周三这 6 组越跑越慢，第一组 3:48，最后一组 3:58。

| 组 | 用时 | 配速 | 心率 |
|---|---|---|---|
| 1 | 3:48 | 3:48/公里 | 166 |
| 2 | 3:51 | 3:51/公里 | 168 |
| 3 | 3:53 | 3:53/公里 | 170 |
| 6 | 3:58 | 3:58/公里 | 176 |

第一组快了 5 秒，后面每组都在还。[资料：《组与组之间》，第 2 章 最后一组定成败] 心率到 176 bpm 也说明最后两组已经到顶。

[做：下次第一组压到 3:53，最后一组再放开跑]。`,

  配速: `轻松跑放到 5:05 以外，别的都不用动。

| 强度 | 配速 | 心率 |
|---|---|---|
| 恢复跑 | 5:40–6:20 | 130 以下 |
| 轻松跑 | 5:05–5:40 | 130–142 |
| 马拉松配速 | 4:18–4:28 | 155–163 |
| 乳酸阈 | 4:02–4:12 | 166–174 |
| 间歇 | 3:46–3:56 | 174 以上 |

这是按你 40:28 的 10 公里算的。`,

  长信: `能跑进 3:05，差的是最后 10 公里。

**底子够了。** 最近四周平均 74.5 公里，最长一次 26 公里，心率一直在 142 bpm 以下。

**后程没练过。** 上一场从 32 公里开始每公里慢 12 秒，长跑里也没放过目标配速。

## 接下来四周

1. 周三跑 5*1600 米，配速 4:05/公里，慢跑 400 米
2. 周日长跑，最后 8 公里跑 4:20–4:25/公里
3. 别的都慢跑，慢到能整句说话

配速安排：

| 路段 | 配速 | 到这里 | 怎么跑 |
|---|---|---|---|
| 0–10 公里 | 4:33 | 45:30 | 压住，前五公里比目标慢几秒也不要紧，不要追人 |
| 10–30 公里 | 4:28 | 2:14:50 | 匀着跑 |
| 30 公里以后 | 4:26 | 3:08:30 | 有劲再加 |

- 吃：超过一个半小时的，从第 30 分钟起每 30 分钟一支胶
- 热了或者风大：按体感跑，每公里让出 5 到 10 秒

比赛章程在 https://marathon.example/2027，报名看[这一页](https://entries.example/spring)。

下一步：

[做：周日的长跑改成 24 公里，后 8 公里跑马拉松配速]，跑完告诉我最后两公里的感觉。`,
} as const

/** Some 20,000 characters, with 44 tables */
export const LONG_REPLY = Array.from(
  { length: 44 },
  (_, week) => `## 第 ${week + 1} 周\n\n${SAMPLE_REPLIES[week % 2 ? '间歇' : '长信']}`,
).join('\n\n')
