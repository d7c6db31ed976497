/*
 * Gives the export instructions and notes for each brand, and the upload steps that are the same
 * for all of them. The table is constant except for its links, which environment variables can
 * replace. A brand without export steps has an empty `exportSteps`, and `guideNotes` goes by that,
 * so no separate flag is needed.
 */
import type { HistoryBrand } from '@/devices/open'

/** For each vendor, whether and how runners can import activities from before the watch was bound */

interface ExportStep {
  text: string
  detail?: string
  links?: { label: string; url: string }[]
}

export interface HistoryImportGuide {
  brand: HistoryBrand
  label: string
  summary: string
  exportHeading: string
  exportSteps: ExportStep[]
  notes: string[]
}

const settings = import.meta.env
/**
 * Only the path, shared by both Garmin sites. The addresses built from it apply if the environment
 * variable is unset or empty, since `||` skips both.
 */
const GARMIN_EXPORT = '/zh-CN/account/datamanagement/exportdata/'
/**
 * The China address comes first; swapped arguments would put each address under the wrong account
 * label.
 */
const links = (china: string, global: string) => [
  { label: '中国区账号', url: china },
  { label: '国际账号', url: global },
]

export const HISTORY_IMPORT_GUIDES: readonly HistoryImportGuide[] = [
  {
    brand: 'garmin',
    label: '佳明 Garmin',
    summary: '仅同步绑定后新记录，绑定前需整包导出上传。',
    exportHeading: '在佳明导出',
    exportSteps: [
      {
        text: '电脑打开佳明「导出数据」页并登录。',
        links: links(
          settings.VITE_GARMIN_CHINA_EXPORT_URL || `https://www.garmin.cn${GARMIN_EXPORT}`,
          settings.VITE_GARMIN_EXPORT_URL || `https://www.garmin.com${GARMIN_EXPORT}`,
        ),
      },
      { text: '点「申请导出数据」。', detail: '下载链接发至注册邮箱，数分钟至数小时。' },
      { text: '下载邮件中的 ZIP 压缩包，无需解压。' },
    ],
    notes: [
      '含全部历史运动及睡眠、HRV、静息心率、VO2max 等健康数据。',
      '自动忽略非运动文件，已同步记录不重复导入。',
    ],
  },
  {
    brand: 'coros',
    label: '高驰 COROS',
    summary: '首次连接仅回溯最近 90 天，更早记录需在高驰训练中心导出上传。',
    exportHeading: '在高驰训练中心导出',
    exportSteps: [
      {
        text: '电脑打开高驰训练中心并登录。',
        links: links(
          settings.VITE_COROS_CHINA_HUB_URL || 'https://trainingcn.coros.com/',
          settings.VITE_COROS_HUB_URL || 'https://training.coros.com/',
        ),
      },
      { text: '点顶部「活动列表」→ 右侧「导出数据」。' },
      { text: '格式选 FIT 并填邮箱。', detail: '文件一小时内发至邮箱。' },
      { text: '下载邮件附件，无需解压。' },
    ],
    notes: ['含全部历史记录，已同步记录不重复导入。', '补单条：App 打开记录 → 右上角「…」→「导出数据」。'],
  },
  {
    brand: 'huawei',
    label: '华为运动健康',
    summary: '华为运动健康首次仅开放授权前一年内锻炼记录，更早暂无可上传文件。',
    exportHeading: '',
    exportSteps: [],
    notes: [
      '华为运动健康 App「隐私中心」数据副本格式暂不支持读取。',
      '同期若戴过其它手表，可从对应平台导出上传。',
    ],
  },
  {
    brand: 'other',
    label: '其它手表或平台',
    summary: '支持导入 FIT、TCX、CSV 文件。',
    exportHeading: '从厂商处导出',
    exportSteps: [
      { text: '在厂商 App 或网页导出 FIT / TCX 文件。' },
      { text: '保存文件，多文件可打包为 ZIP。' },
    ],
    notes: ['Apple Watch 连接 Apple 健康即可，首次回溯最近 90 天。'],
  },
]

const OPEN_THE_PANEL: ExportStep = { text: '菜单「运动录入」→「文件导入」。' }
const UPLOAD_STEPS: ExportStep[] = [
  { text: '上传整个压缩包，无需解压或挑文件。' },
  { text: '传完可关闭页面，后台自动解析。' },
]
/**
 * Outside the import tab the runner has to open it first, which makes three steps instead of two.
 * Inside it the shared array itself is returned, so callers mustn't change it.
 */
export const uploadSteps = (isInImportTab: boolean) =>
  isInImportTab ? UPLOAD_STEPS : [OPEN_THE_PANEL, ...UPLOAD_STEPS]

/**
 * Adds the hint about large files only if there is something to export: garmin's two notes become
 * three, while huawei's two are returned as they are.
 */
export const guideNotes = ({ notes, exportSteps }: HistoryImportGuide) =>
  exportSteps.length ? [...notes, '大文件建议连 Wi-Fi 上传。'] : notes
