import type { OAuthVendor } from '../requests/session-values'

/** Garmin accounts of the China region are separate from all others. */
export type HandoffVendor = OAuthVendor | 'garmin-cn'

/** The vendors' names as runners know them */
export const DEVICE_PROVIDER_NAMES: Record<HandoffVendor, string> = {
  garmin: '佳明',
  'garmin-cn': '佳明中国',
  huawei: '华为运动健康',
  coros: '高驰',
  suunto: 'Suunto',
  zepp: 'Zepp Health',
  polar: 'Polar',
}

export const isHandoffVendor = (name: unknown): name is HandoffVendor =>
  typeof name === 'string' && Object.hasOwn(DEVICE_PROVIDER_NAMES, name)

/** Where the vendor sends the runner back to */
export const callbackPath = (vendor: HandoffVendor) =>
  `/app/oauth/${vendor === 'garmin-cn' ? 'garmin' : vendor}/callback`

/** 已取消佳明授权, but 已取消 Suunto 授权 */
export const spaceLatinWords = (text: string) =>
  text.replaceAll(/([a-z])(?=[\u4e00-\u9fff])/gi, '$1 ').replaceAll(/([\u4e00-\u9fff])(?=[a-z])/gi, '$1 ')
