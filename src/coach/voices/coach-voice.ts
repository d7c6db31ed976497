import type { CoachVoice } from '../../lib/api/coach.ts'
import type { ApiEnvelope } from '@/lib/requests/envelope'

/** The schools of training in whose manner the coach can answer. No page offers the choice yet. */

export const COACH_VOICES: readonly CoachVoice[] = [
  {
    key: '',
    label: '暂不指定',
    monogram: '—',
    era: '中性回答',
    summary: '不套流派，直接回答。',
    sample: '',
  },
  {
    key: 'canova',
    label: '卡诺瓦式',
    monogram: 'RC',
    era: '专项耐力',
    summary: '围绕目标配速、持续时间与恢复排课。',
    sample: '备战半马，这次 10 公里重点看目标配速维持时长与后程掉速。',
  },
  {
    key: 'lydiard',
    label: '利迪亚德式',
    monogram: 'AL',
    era: '有氧筑基',
    summary: '先厚有氧容量，再逐步转化坡跑与速度。',
    sample: '10 公里从 5:40 提到 5:25 很好，当前重点是连续 4 周稳住跑量。',
  },
  {
    key: 'daniels',
    label: '丹尼尔斯式',
    monogram: 'JD',
    era: 'VDOT 分区',
    summary: '按当前能力定配速带，明确每课刺激。',
    sample: '按这次 10 公里能力定基线，下周阈值 3×8 分钟，组间慢跑 2 分钟。',
  },
  {
    key: 'pfitzinger',
    label: '菲茨辛格式',
    monogram: 'PF',
    era: '马拉松结构',
    summary: '兼顾中长跑、阈值、累积疲劳与恢复。',
    sample: '本周 18 公里长跑后，先排 8 公里恢复跑，再安排阈值课。',
  },
]

const knownKeys = new Set(COACH_VOICES.map(({ key }) => key))

/** Empty for no school, and for an unknown one */
export function normalizeCoachVoice(value: unknown): string {
  const key = String(value ?? '')
    .trim()
    .toLowerCase()
  return knownKeys.has(key) ? key : ''
}

export function coachVoiceLabel(value: unknown): string {
  const key = normalizeCoachVoice(value)
  return (COACH_VOICES.find((voice) => voice.key === key) ?? COACH_VOICES[0]!).label
}

const isVoice = (entry: Partial<CoachVoice> | null): entry is CoachVoice =>
  typeof entry?.key === 'string' && typeof entry.label === 'string' && entry.label !== ''

let loading: Promise<readonly CoachVoice[]> | null = null

/** Read once while the page is open. If that fails, or the service has none, `COACH_VOICES` is used. */
export const loadCoachVoices = (fetch: () => Promise<ApiEnvelope<CoachVoice[]>>) =>
  (loading ??= (async () => {
    try {
      const { data } = await fetch()
      const voices = Array.isArray(data) ? data.filter(isVoice) : []
      for (const { key } of voices) knownKeys.add(key)
      return voices.length ? voices : COACH_VOICES
    } catch {
      return COACH_VOICES
    }
  })())
