/*
 * Binds a watch in a phone's browser for a runner who came from the mini-program, across two page
 * loads. On the first, `/bind` carries a ticket in its hash; `start` trades it for the vendor's
 * address, keeps ticket, vendor and state in session storage and leaves the page. On the second,
 * the vendor's callback address meets that stored record, and `complete` sends the code with the
 * ticket. `handleDeviceBindingHandoff` tells the two apart, and failed requests become results
 * with the phase 'error' to show.
 */
import type { VendorAnswer } from '@/devices/binding/finish-binding'
import { ownWebHost } from '@/devices/binding/useAuthorization'
import {
  callbackPath,
  DEVICE_PROVIDER_NAMES,
  isHandoffVendor,
  type HandoffVendor,
} from '@/lib/account/vendors'
import { deviceBindingHandoffApi } from '@/lib/api/devices'
import { businessCodeOf, dataOf, RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'
import { isRecord } from '@/lib/checks'
import { isInMiniProgram } from '@/lib/host/native'
import { readStoredJson, writeStored } from '@/lib/storage'

/**
 * A mini-program can't show a vendor's page, so the watch is bound in the phone's browser instead: a link with a ticket
 * brings the runner here, and the vendor sends them back. They needn't sign in to Strivon for it.
 */

export interface BindingHandoffResult {
  phase: 'redirecting' | 'binding' | 'done' | 'error'
  /**
   * Null as long as the vendor isn't known, which includes every failure in `start`.
   */
  vendor: HandoffVendor | null
  message: string
}

/**
 * What must outlive the visit to the vendor's page: `complete` can't work without all three.
 */
interface Pending {
  ticket: string
  vendor: HandoffVendor
  state: string
}

const PENDING_KEY = 'klvr.deviceBindingHandoff'

/**
 * For null, `&&` passes on null itself instead of the text 'null'.
 */
const savePending = (pending: Pending | null) =>
  writeStored(PENDING_KEY, pending && JSON.stringify(pending), 'session')

function readPending(): Pending | null {
  const stored = readStoredJson(PENDING_KEY, 'session')
  if (!isRecord(stored) || !isHandoffVendor(stored.vendor)) return null
  const { ticket, state, vendor } = stored
  // Session storage may hold anything, so a record with a wrong field counts as none. An empty
  // state gets through here, but `complete` refuses it.
  return typeof ticket === 'string' && typeof state === 'string' ? { ticket, state, vendor } : null
}

const NOT_COMPLETED = '佳明未返回授权，请重开链接并在佳明页点「同意」。'

const otherUser = (name: string) => `此 ${name} 账号已绑定其他 Strivon 账号，请先在原账号解绑后再试。`

const ERRORS = new Map([
  ['device-binding-handoff-invalid', '链接已失效，请回小程序「设备管理」重新获取。'],
  ['garmin-authorization-not-completed', NOT_COMPLETED],
  ['huawei-scope-not-granted', '未勾选「锻炼记录」，请重开链接并在华为运动健康页勾选后允许。'],
  ['huawei-beta-users-full', '当前华为运动健康测试用户已满，请等待后续开放再继续绑定。'],
  ['huawei-binding-closed', '华为运动健康连接重申中，暂不支持新绑定。'],
  [
    'coros-account-unavailable',
    '高驰拿不到数据：请确认登录同步手表的高驰账号，回小程序点「立即同步」或解绑重绑。',
  ],
  ['suunto-account-bound-to-other-user', otherUser('Suunto')],
  ['zepp-account-bound-to-other-user', otherUser('Zepp Health')],
  ['polar-account-bound-to-other-user', otherUser('Polar')],
  ['polar-consent-required', '需同意 Polar 数据共享才可同步，请重开链接并同意。'],
  ['coros-already-bound-password', '该账号当前为密码绑定，请先在「设备管理」解绑后改用官方授权。'],
])
/**
 * A failure whose code isn't in the map gets the caller's fallback.
 */
const errorText = (failure: unknown, fallback: string) => ERRORS.get(businessCodeOf(failure)) ?? fallback

/** Removes the ticket or the vendor's answer from the address. */
const resetToBindPath = () => history.replaceState(null, '', '/bind')

const failed = (message: string, vendor: HandoffVendor | null = null): BindingHandoffResult => ({
  phase: 'error',
  vendor,
  message,
})

/** Leads from the link to the vendor's page. */
async function start(ticket: string | null): Promise<BindingHandoffResult> {
  // Checked before the request, so that the ticket isn't sent from where the vendor's page can't
  // open.
  if (isInMiniProgram()) return failed('请在手机浏览器打开此链接；可回「设备管理」重新复制绑定链接。')
  if (!ticket) return failed('链接不完整，请回小程序复制完整链接。')
  try {
    const { data, msg } = unwrapEnvelope(await deviceBindingHandoffApi.start(ticket, ownWebHost()))
    const { vendor, authUrl, state } = data ?? {}
    // An incomplete answer, or an address that isn't http or https, is thrown into the catch below
    // and ends like a refused request.
    if (!authUrl || !isHandoffVendor(vendor) || !/^https?:/.test(authUrl)) throw new RefusedError(msg ?? '')
    // Must come before leaving, as the callback page reads it.
    savePending({ ticket, vendor, state })
    location.assign(authUrl)
    return { phase: 'redirecting', vendor, message: `正在打开${DEVICE_PROVIDER_NAMES[vendor]}授权页…` }
  } catch (failure) {
    return failed(errorText(failure, '暂无法打开授权页，请稍后重试。'))
  }
}

function refusalText(name: string, { vendor, error, errorDescription }: VendorAnswer): string {
  // Without a code and without an error, there is nothing of the vendor's to quote.
  if (vendor === 'garmin' && !error) return NOT_COMPLETED
  if (error === 'access_denied') return `已取消${name}授权，请重开链接绑定。`
  return `${name}授权未完成：${errorDescription ?? error ?? '无授权码'}，请重开链接。`
}

/** Finishes the binding with what the vendor's page sent back */
async function complete(
  { ticket, vendor, state }: Pending,
  answer: VendorAnswer,
): Promise<BindingHandoffResult> {
  const name = DEVICE_PROVIDER_NAMES[vendor]
  if (!answer.code) return failed(refusalText(name, answer), vendor)
  // The state ties the answer to the authorization that this tab began; an answer from another one
  // must not be bound with this ticket.
  if (!state || answer.state !== state) return failed(`${name}授权校验失败，请重开链接。`, vendor)
  try {
    const data = await dataOf(deviceBindingHandoffApi.complete({ ticket, code: answer.code, state }))
    // Zero or no imported runs leave this part out; 12 gives '，导入 12 条活动'.
    const runs = data?.imported ? `，导入 ${data.imported} 条活动` : ''
    const wayOn = isInMiniProgram() ? '可返回「设备管理」查看。' : '可关闭此页并回小程序查看。'
    return { phase: 'done', vendor, message: `${name}已绑定${runs}。${wayOn}` }
  } catch (failure) {
    return failed(errorText(failure, `${name}绑定失败，请回小程序重试。`), vendor)
  }
}

/** Null if the address belongs to no hand-off in this tab. `meanwhile` is shown until there is a `result`. */
export function handleDeviceBindingHandoff(
  { pathname, hash }: URL,
  answer: VendorAnswer | null,
): { meanwhile: BindingHandoffResult; result: Promise<BindingHandoffResult> } | null {
  // '/bind//' becomes '/bind'.
  const path = pathname.replace(/\/{1,9}$/, '')
  if (path === '/bind') {
    // The path stays `/bind`, so the next link may differ only in its hash; `arrival.ts` reloads
    // the page for that.
    resetToBindPath()
    const meanwhile = { phase: 'redirecting', vendor: null, message: '' } as const
    return { meanwhile, result: start(new URLSearchParams(hash.slice(1)).get('t')) }
  }
  const pending = readPending()
  // An answer at another vendor's callback address leaves the stored record alone and goes the
  // ordinary way.
  if (!answer || !pending || path !== callbackPath(pending.vendor)) return null
  // Removed before the request, so reloading can't send the same answer twice. After a failure,
  // the runner needs to open the link again.
  savePending(null)
  resetToBindPath()
  const meanwhile = { phase: 'binding', vendor: pending.vendor, message: '' } as const
  return { meanwhile, result: complete(pending, answer) }
}
