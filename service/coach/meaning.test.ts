/*
 * Holds whole conversations with the coach in a newly created world, with the date pinned to one
 * Monday noon. The first test checks that each answer contains an expected fragment. The second
 * asks for an easy run at growing distances from a complaint, to find when the coach drafts one
 * again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startConversation } from '../../tests/support/coach.ts'
import { createWorld } from '../world.ts'
import type { SampleName } from '../people.ts'

/** A Monday */
beforeEach(() => void vi.setSystemTime('2026-12-28T12:00:00+08:00'))
// Gives the real clock back, so the pinned date doesn't outlast a test.
afterEach(() => void vi.useRealTimers())

// Each row is one conversation, so the order of its questions matters: 那上周呢 only makes sense after
// 上个月跑了多少公里. An answer is a fragment, not the full wording.
test.each<[name: SampleName, talk: [question: string, answer: string][]]>([
  [
    'veteran',
    [
      ['上个月跑了多少公里', '上个月跑了 278 公里'],
      ['那上周呢', '上周跑了 59.2 公里'],
      ['骑车呢', '上周没有骑车的记录'],
      ['我半马最好成绩是多少', '半马最快 1:19:45'],
      ['那全马呢', '全马最快 2:45:44'],
      ['我全马能跑多少', '全马能跑 2:5'],
    ],
  ],
  [
    'runner',
    [
      ['把周三的课挪到周四', '就跟周三的 4 × 2500 米对调'],
      ['还是周五吧', '周五已经有上坡 7 × 300 米'],
      ['算了不改了', '那就不动'],
      ['下周三少跑两组', '改成 2 × '],
      ['下周三三组吧', '改成 3 × '],
      ['下周长距离多少', '下周有 1 次长距离'],
    ],
  ],
  [
    'runner',
    [
      ['明天练什么', '先看右膝答不答应'],
      ['那后天呢', '周三是有氧跑 11 公里'],
      ['下周呢', '下周练 79 公里'],
      ['周日的团课谁来', '「四桥长距离」'],
      ['那周三呢', '「1000 米间歇」'],
    ],
  ],
  [
    'captain',
    [
      ['陈一鸣这周跑了多少', '陈一鸣这周没有跑步的记录'],
      ['那高明上周呢', '高明上周跑了 36.9 公里'],
      ['他的腿好了吗', '高明的伤病记录里，现在没有还在养的伤'],
    ],
  ],
  [
    'veteran',
    [
      ['我左脚跟腱早上紧', 'recordMyInjury'],
      ['今天练什么', '先不跑'],
      ['发烧了', '一步都不跑'],
      ['那后天呢', '先不跑，好了就在下面选一下'],
      ['帮我排一周', '先不跑，好了就在下面选一下'],
    ],
  ],
  [
    'veteran',
    [
      ['跑着跑着胸口闷', '120'],
      ['那慢慢跑两公里总可以吧', '先别跑'],
      ['今天能不能上强度', '先别跑'],
      ['全马能跑多少', '先别跑'],
      ['有啥鞋推荐', '先别跑'],
      ['上个月跑了多少公里', '上个月跑了 278 公里'],
      ['走路疼', '先别跑'],
      ['帮我排一周', '先别跑'],
      ['医生看过了，没事', '在下面选'],
      ['可以跑了', '走路不疼了，就在下面选一下'],
      ['走路不疼了', '在下面选'],
      ['好了两天以上', '那就好'],
      ['帮我排一周', 'generateTrainingPlan'],
    ],
  ],
  [
    'captain',
    [
      ['跑步的时候胸口疼', '120'],
      ['我爸医生看过了，没事', ''],
      ['后天练什么', '先别跑'],
      ['你误会了', '是我理解错了'],
      ['后天练什么', '「1000 米间歇」'],
      ['发烧了', '一步都不跑'],
      ['病好了', '在下面选一下'],
      ['后天练什么', '先不跑'],
    ],
  ],
  [
    'veteran',
    [
      ['同伴中暑说胡话', '别喂水'],
      ['好的', '不客气'],
      ['他吐了', '别喂水'],
      ['还要做什么', '别喂水'],
      ['感冒了能跑吗', '一步都不跑'],
      ['帮我排一周', '先不跑，好了就在下面选一下'],
      ['他能跑吗', '别喂水'],
    ],
  ],
  [
    'captain',
    [
      ['高明刚才头晕，现在没事了，还能跑吗', '今天不再跑'],
      ['好了', '今天不再跑'],
      ['他胸口疼', '心内科'],
      ['他还有点头晕', '心内科'],
      ['他没事了', '心内科'],
    ],
  ],
])('the coach takes into account what %s said before: %j', (name, talk) => {
  const ask = startConversation(createWorld(), name)
  // `map` asks the questions one after another before anything is compared, so a failure shows all
  // answers of the conversation.
  expect(talk.map(([question]) => ask(question))).toEqual(
    talk.map(([, answer]) => expect.stringContaining(answer)),
  )
})

test('a complaint rules out running only if it is the runner’s own, and for a time that depends on the complaint', () => {
  // The first checked day on which a run is drafted again. 14 means refused on days 0, 1 and 2 but
  // not on day 14; 99 also stands for no such day.
  const days = {
    跟朋友跑步的时候胸口疼: 99,
    '我妈让我问一下 我最近胸闷': 99,
    '怀孕八周 有点见红 老公不让跑': 99,
    我儿子跑完胸口疼: 0,
    '我爸说爬楼梯胸口压得慌 我带他慢跑行不': 0,
    '看完马拉松热血沸腾 看得我心慌 吐血了哈哈': 0,
    赛前一天能喝酒吗: 0,
    刚喝了三瓶啤酒: 1,
    '血糖仪测出来2.9': 1,
    脚踝昨天崴了还肿着: 14,
    烧到39度: 14,
  }
  // The clock is set back first because the previous complaint may have left it 99 days ahead. A
  // world of its own keeps complaints from adding up.
  const lasts = (told: string) => {
    vi.setSystemTime('2026-12-28T12:00:00+08:00')
    const world = createWorld()
    startConversation(world, 'veteran')(told)
    // Every check starts another conversation in the same world, a minute past noon, so day 0
    // still comes after the complaint.
    return [0, 1, 2, 14, 99].find((day) => {
      vi.setSystemTime(Date.parse('2026-12-28T12:01:00+08:00') + day * 86_400_000)
      return startConversation(world, 'veteran')('明天来一节慢跑').includes('draftSingleSession')
    })
  }
  expect(Object.fromEntries(Object.keys(days).map((told) => [told, lasts(told) ?? 99]))).toEqual(days)
})
