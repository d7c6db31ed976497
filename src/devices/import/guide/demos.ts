/*
 * Holds the mock pages and the timed script of a four-step demonstration for each brand but
 * 'other'. The texts sit in one record per brand, while movements and changes are a list of events
 * per step; the two are tied together by the step's index and by the names of flags and spots.
 * `demoEventsOf` picks the list, and the player applies its events and uses the step's `duration`
 * to go on. Flags don't carry over between steps, so each list starts from an untouched page.
 */
import type { HistoryBrand } from '@/devices/open'

/** What the demonstration shows. Its files and figures are made up. */

export type DemoBrand = Exclude<HistoryBrand, 'other'>
/**
 * A type guard: once it has returned true, `brand` can index `HISTORY_IMPORT_DEMOS`, which has no
 * entry for 'other'.
 */
export const hasDemo = (brand: HistoryBrand): brand is DemoBrand => brand !== 'other'

interface Slip {
  badge: string
  title: string
  detail: string
}

export interface HistoryImportDemo {
  /** The vendor's colour */
  color: string
  icon: string
  pillLabels: readonly string[]
  steps: readonly { tag: string; caption: string; duration: number }[]
  site: {
    name: string
    address: string
    title: string
    hint: string
    /** Above the rows: the sections of the site, or the regions of its accounts */
    tabs?: { names: string[]; current: number; action?: string }
    rows: { name: string; detail: string; isPicked?: boolean }[]
    button: readonly [before: string, after: string]
    notice: Slip
  }
  mail?: { box: string; chip: string; sender: string; text: string; content: string; download: string }
  uploadFile: string
  uploadSub: string
  doneBanner: string
  doneSub: string
  doneBadge: string
}

/**
 * Milliseconds per step, by index. Each has to outlast the last event of its step, because timers
 * that are left over are stopped when the next step begins: the upload's last event at 4000 leaves
 * 700 of its 4700.
 */
const DURATIONS = [4500, 4400, 4700, 4400]
/**
 * Numbers the tags and adds the durations by position, so the first text gets '1. ' and 4500. More
 * than four texts would run past `DURATIONS`, and a step without a duration never reaches full
 * progress.
 */
const stepsOf = (...texts: [tag: string, caption: string][]) =>
  texts.map(([tag, caption], index) => ({
    tag: `${index + 1}. ${tag}`,
    caption,
    duration: DURATIONS[index]!,
  }))

const WHOLE_UPLOAD: [string, string] = ['上传到 Strivon', '在「运动录入 → 文件导入」整包上传']

export const HISTORY_IMPORT_DEMOS: Readonly<Record<DemoBrand, HistoryImportDemo>> = {
  huawei: {
    color: '#cf0a2c',
    icon: '华',
    pillLabels: ['1. 导出', '2. 转 FIT', '3. 上传', '4. 完成'],
    steps: stepsOf(
      ['导出华为运动健康副本', '登录华为账号隐私中心，勾选「华为运动健康」申请并下载 ZIP'],
      ['转为 FIT 文件', '用转换工具将 JSON 转为 FIT / TCX 压缩包'],
      ['上传到 Strivon', '在「运动录入 → 文件导入」上传压缩包'],
      ['自动入库', '后台自动解析，可在训练记录查看轨迹与心率'],
    ),
    site: {
      name: '华为账号隐私中心',
      address: 'privacy.consumer.huawei.com',
      title: '获取数据副本',
      hint: '勾选下方「华为运动健康」',
      rows: [
        { name: '云空间', detail: '不用勾选' },
        { name: '华为运动健康', detail: '含轨迹、配速、心率', isPicked: true },
      ],
      button: ['提交申请', '已提交 · 等待通知'],
      notice: { badge: 'ZIP', title: '收到通知后下载压缩包', detail: '华为运动健康数据副本.zip' },
    },
    uploadFile: '华为运动健康跑步记录_FIT.zip',
    uploadSub: '已识别 18 个 FIT 文件',
    doneBanner: '18 条华为运动健康记录已导入',
    doneSub: '今天 06:42 · 华为运动健康 FIT',
    doneBadge: '保留轨迹、心率与分圈',
  },
  garmin: {
    color: '#007cc3',
    icon: 'G',
    pillLabels: ['1. 导出', '2. 下载', '3. 上传', '4. 完成'],
    steps: stepsOf(
      ['佳明官网申请导出', '电脑打开佳明「导出数据」页，登录后申请导出'],
      ['邮件下载 ZIP', '收到邮件后下载压缩包，无需解压'],
      WHOLE_UPLOAD,
      ['自动入库', '跑步、睡眠、HRV、VO2max 自动补齐且不重复'],
    ),
    site: {
      name: '佳明 Garmin 官网',
      address: 'garmin.cn · garmin.com',
      title: '导出全部数据',
      hint: '电脑端登录佳明导出页',
      tabs: { names: ['中国区账号', '国际账号'], current: 0 },
      rows: [{ name: '数据管理 · 导出全部历史', detail: '打包全部跑步及睡眠、HRV、VO2max 数据' }],
      button: ['申请导出数据', '已提交导出申请'],
      notice: { badge: 'MAIL', title: '已申请，留意邮箱', detail: '稍后将收到下载邮件' },
    },
    mail: {
      box: '注册邮箱',
      chip: '下载全历史包',
      sender: 'Garmin 数据导出通知',
      text: '佳明数据已就绪，请下载压缩包。',
      content: '全历史训练与健康数据',
      download: '下载 ZIP',
    },
    uploadFile: 'Garmin_Data_Export.zip',
    uploadSub: '全历史包 · 无需解压',
    doneBanner: '佳明历史记录已导入',
    doneSub: '含跑步、睡眠 / HRV / VO2max',
    doneBadge: '自动过滤非运动文件',
  },
  coros: {
    color: '#e65100',
    icon: 'C',
    pillLabels: ['1. 导出', '2. 下载', '3. 上传', '4. 完成'],
    steps: stepsOf(
      ['高驰训练中心导出', '网页版进「活动列表 → 导出数据」选 FIT'],
      ['邮件下载附件', '约 1 小时内收到邮件附件，下载后无需解压'],
      WHOLE_UPLOAD,
      ['补齐 90 天前记录', '90 天以前的历史训练全部入库，不重复'],
    ),
    site: {
      name: '高驰训练中心',
      address: 'trainingcn.coros.com',
      title: '',
      hint: '',
      tabs: { names: ['仪表盘', '活动列表', '日历'], current: 1, action: '导出数据' },
      rows: [
        { name: '导出格式选 FIT', detail: '保留配速、心率、步频', isPicked: true },
        { name: '填写接收邮箱', detail: 'runner@example.com', isPicked: true },
      ],
      button: ['确认导出', '已发送到邮箱'],
      notice: { badge: 'FIT', title: '约 1 小时内发至邮箱', detail: '含 90 天前全部历史' },
    },
    mail: {
      box: '接收邮箱',
      chip: '下载 FIT 包',
      sender: 'COROS Training Hub',
      text: '高驰 FIT 历史数据已生成，请下载附件。',
      content: '全历史 FIT 训练记录',
      download: '下载附件',
    },
    uploadFile: 'COROS_FIT_Activities.zip',
    uploadSub: 'FIT 全历史包 · 无需解压',
    doneBanner: '高驰历史训练已导入',
    doneSub: '已补齐 90 天前记录',
    doneBadge: '保留轨迹、心率与步频',
  },
}

// ---- What happens in a step ----

/**
 * What happens `at` so many milliseconds into a step: the pointer moves `to` a spot, taps or leaves, and flags that
 * change the mock page are set (`on`) or cleared (`off`).
 */
export interface DemoEvent {
  /**
   * Counted from the start of the step, not from the event before. Lists stay in time order,
   * because with reduced motion they are applied at once in the order of the array.
   */
  at: number
  /**
   * Matches a `data-spot` on the stage; if there is no such element, the pointer stays where it
   * was.
   */
  to?: string
  taps?: boolean
  leaves?: boolean
  on?: string[]
  /**
   * Removed after `on` is added, so a flag named in both ends up cleared.
   */
  off?: string
}

const tap = (at: number, ...on: string[]): DemoEvent => ({ at, taps: true, on })
/** A button looks pressed for a moment. */
const press = (at: number, ...on: string[]): DemoEvent[] => [
  tap(at, 'pressed', ...on),
  { at: at + 180, off: 'pressed' },
]
const leave = (at: number, ...on: string[]): DemoEvent => ({ at, leaves: true, on })

/**
 * Garmin's page has nothing to pick, so its button is ready from 0 ms; for the other brands
 * 'ready' comes with the tap on the row.
 */
const EXPORT: Record<DemoBrand, DemoEvent[]> = {
  huawei: [
    { at: 400, to: 'row' },
    tap(980, 'picked', 'ready'),
    { at: 1750, to: 'button' },
    ...press(2350, 'done'),
    leave(3000, 'notice'),
  ],
  garmin: [
    { at: 0, on: ['ready'] },
    { at: 450, to: 'button' },
    ...press(1050, 'done'),
    leave(1900, 'notice'),
  ],
  coros: [
    { at: 260, to: 'action' },
    tap(760, 'action'),
    { at: 1220, to: 'row' },
    tap(1700, 'picked', 'ready'),
    { at: 2220, to: 'button' },
    ...press(2700, 'done'),
    leave(3100, 'notice'),
  ],
}
const CONVERT: DemoEvent[] = [
  { at: 420, on: ['moved'] },
  { at: 920, on: ['working'] },
  { at: 2050, off: 'working', on: ['done'] },
]
const MAIL: DemoEvent[] = [
  { at: 300, on: ['mail'] },
  { at: 1000, to: 'download' },
  tap(1550, 'done'),
  leave(2200, 'notice'),
]
/**
 * `press(3250, 'done')` becomes a tap at 3250 that sets 'pressed' and 'done', and an event at 3430
 * that clears only 'pressed', so 'done' stays for the rest of the step.
 */
const UPLOAD: DemoEvent[] = [
  { at: 350, to: 'tab' },
  tap(900, 'tab'),
  { at: 1450, to: 'zone' },
  tap(2000, 'picked', 'ready'),
  { at: 2700, to: 'button' },
  ...press(3250, 'done'),
  leave(4000, 'complete'),
]
const DONE: DemoEvent[] = [
  { at: 250, on: ['banner'] },
  { at: 600, on: ['card'] },
  { at: 1050, on: ['route'] },
  { at: 1800, on: ['tip'] },
]

/**
 * `step` must be 0 to 3: the `!` hides the undefined that another index gives. Brands other than
 * huawei get `MAIL` as their second step, so their demo needs `mail`.
 */
export const demoEventsOf = (brand: DemoBrand, step: number): DemoEvent[] =>
  [EXPORT[brand], brand === 'huawei' ? CONVERT : MAIL, UPLOAD, DONE][step]!
