import type { DateKey } from '../../../src/lib/time.ts'
import { withoutPeriods } from '../../figures/periods.ts'

/** All that a bare wish consists of */
const WISH =
  /把|帮我|给我|麻烦|请|我?想|能不能|可不可以|可以|能|行不行|好不好|行|好|长距离|长跑|拉练|间歇|重复跑|节奏|阈值|强度|恢复|有氧|慢|轻松|力量|上?坡|课|训练|[这那][堂节次天个]?|[堂节个的都就得要吧呢吗啊嘛了]|一下|[往向]?[前后]|[一两三]天|[挪换改移调推放排延往]|提前|推迟|延后|哪|[到成在去]|[跑练]步?|早上|上午|中午|下午|晚上|早|晚|[\s\d，,。；;？?！!×xX*]|公里|米|算|还是/g

/** 周二部门聚餐，挪到周三: the day itself is taken, so nothing else may go there. */
export const isDayOff = (question: string, today: DateKey): boolean =>
  withoutPeriods(question, today).replaceAll(WISH, '').length > 1
