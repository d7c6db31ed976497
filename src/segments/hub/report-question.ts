import type { SegmentNotice } from '@/lib/api/segments'

interface Change {
  notice: Pick<SegmentNotice, 'segmentName'>
  title: string
  detail: string
}

/** The question to the coach about the week's changes on segments */
export const reportQuestion = (changes: readonly Change[]): string =>
  `这是我这周的赛段变化：${changes.map(({ notice, title, detail }) => `${notice.segmentName}：${title}（${detail}）`).join('；')}。结合我这周排的课和身体状态，这周最值得去哪一条、放在哪节课里跑？`
