import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '@/lib/time'

/**
 * Something new in the service. The texts are part of the client; the service only stores which of them a runner has
 * read.
 */
export interface SystemUpdate {
  /** Must never change, because the service stores it once the update was read. */
  id: string
  date: DateKey
  title: string
  highlights: { title: string; body: string }[]
  /** Set by `systemUpdatesWithReadState` */
  isRead?: boolean
}

/** Newest first */
export const SYSTEM_UPDATES: readonly SystemUpdate[] = [
  {
    id: '2026-09-17-plan-transcription',
    date: '2026-09-17',
    title: '别处的课，发给 Orv教练就能进课表',
    highlights: [
      { title: '发来就能转写', body: '教练或跑团发的课表，原样发给 Orv教练，他会逐节整理成你的训练安排。' },
      { title: '只添加，不改动', body: '应用时只会新增课程，你已有的安排保持不变。' },
      { title: '往后的课都看得到', body: '主页和计划页现在也显示未来的课程。' },
      { title: '今天的课落在今天', body: '修复了时区问题：给今天建的计划不会再记到别的日子。' },
    ],
  },
  {
    id: '2026-09-14-service-recovered',
    date: '2026-09-14',
    title: '服务已恢复',
    highlights: [
      { title: '昨天的故障已修复', body: '9 月 13 日的服务中断已经解决，可以照常使用。' },
      { title: '重试前先看一眼', body: '中断期间提示失败的操作，可能其实已经成功。请先确认，以免重复。' },
    ],
  },
  {
    id: '2026-09-05-running-load-physiology',
    date: '2026-09-05',
    title: '跑步负荷算得更准',
    highlights: [
      { title: '短间歇认得更准', body: '很短的间歇组，现在也能准确识别出来。' },
      { title: '训练类型换了名字', body: '按训练效果来命名，一看就知道这节课练的是什么。' },
      { title: '比赛成绩参与计算', body: '训练档案里的比赛成绩会用来估算负荷，填上近期成绩会更准。' },
    ],
  },
  {
    id: '2026-09-02-timeline',
    date: '2026-09-02',
    title: '跑过的和要跑的，在一条时间线上',
    highlights: [
      { title: '主页和计划页合并', body: '过去的训练和后面的课排在同一条时间线上，上下滑动就能看完。' },
      { title: '主页能看负荷趋势', body: '最近练得多还是少，打开主页就知道。' },
      { title: '团队日历也是时间线', body: '队友的课和你的课用同一种方式查看。' },
      { title: '大图也能上传', body: '图片不再限制在 1 MB 以内。' },
      { title: '地图跟随深色模式', body: '夜里看路线不再刺眼。' },
    ],
  },
]

/** Updates from before the day in China on which the runner signed up count as read. */
export function systemUpdatesWithReadState(
  readIds: readonly string[],
  createdAt: string | null | undefined,
): SystemUpdate[] {
  const startDay = createdAt ? toDateKey(createdAt, DEFAULT_TIME_ZONE) : ''
  return SYSTEM_UPDATES.map((update) => ({
    ...update,
    isRead: readIds.includes(update.id) || update.date < startDay,
  }))
}
