/*
 * Holds the wording for the end of a binding, looked up by vendor when the runner returns.
 * `complete` in finish-binding.ts takes one entry, shows `running` while the request is open, then
 * `bound` or `boundWith` on success, and hands `failed` and `errors` to `resolveErrorText` on
 * failure. The record type demands an entry for each `OAuthVendor`, so a new vendor doesn't
 * compile without its texts.
 */
import type { ErrorTexts } from '@/lib/requests/errors'
import type { OAuthVendor } from '@/lib/requests/session-values'

/** What the runner reads when they come back from a vendor's page. */
interface FinishTexts {
  /**
   * Also shown where `boundWith` exists but the answer has no import count or a count of 0.
   */
  bound: string
  /** Used if the answer says how many activities were imported */
  boundWith?: (runs: number) => string
  /** Shown until the binding is complete */
  running?: string
  failed: string
  errors: ErrorTexts
}

const NO_KEY = '服务端未配置加密密钥，请联系管理员'
const INCOMPLETE = '授权信息不完整，请重新绑定'

/**
 * `vendor` forms the error codes and `name` the visible text: `zepp` gives the key
 * `zepp-bind-failed` with a text about Zepp Health. `more` is spread last, so an entry there
 * replaces a shared one with the same key.
 */
const partnerErrors = (vendor: string, name: string, more: ErrorTexts): ErrorTexts => ({
  [`${vendor}-bind-failed`]: `${name} 授权已过期或无效，请重新绑定`,
  [`${vendor}-code-required`]: INCOMPLETE,
  [`${vendor}-account-bound-to-other-user`]: `该 ${name} 账号已绑定其他 Strivon 账号，请先在原账号解绑`,
  [`${vendor}-refresh-token-missing`]: `${name} 授权不完整，请重新绑定`,
  [`${vendor}-not-configured`]: `${name} 接入当前未开放`,
  [`${vendor}-sync-disabled`]: `${name} 接入当前未开放`,
  [`${vendor}-credential-key-missing`]: NO_KEY,
  ...more,
})
const noAccount = (name: string) => `${name} 未返回账号信息，请重新绑定；仍不行请联系我们`

/**
 * Exported because Garmin can fail in two ways with this text: by coming back without a code, and
 * by the error code below.
 */
export const GARMIN_NOT_COMPLETED_TEXT = '佳明没有返回授权，请重新绑定并在佳明页面点同意'

/**
 * Setting `running` does more than show a text: `complete` then also counts the activities that
 * arrive during the request. Here COROS alone has it.
 */
export const FINISH_TEXTS: Record<OAuthVendor, FinishTexts> = {
  garmin: {
    bound: '佳明绑定成功',
    failed: '佳明绑定失败，请重试',
    errors: {
      'garmin-bind-failed': '佳明绑定失败，请重试',
      'garmin-authorization-not-completed': GARMIN_NOT_COMPLETED_TEXT,
    },
  },
  huawei: {
    bound: '华为运动健康已绑定，可在设备管理中同步数据',
    failed: '华为运动健康绑定失败，请稍后重试',
    errors: {
      'huawei-bind-failed': '华为运动健康绑定失败，请重新授权',
      'huawei-code-required': '授权信息不完整，请重新连接',
      'huawei-scope-not-granted': '未勾选「锻炼记录」，请重连并在华为运动健康授权页勾选允许',
      'huawei-not-configured': '华为运动健康接入未配置，请联系管理员',
      'huawei-sync-disabled': '华为运动健康同步当前未开放',
      'huawei-credential-key-missing': NO_KEY,
      'huawei-refresh-token-missing': '华为运动健康未获长期授权，请重新授权并勾选全部权限',
    },
  },
  coros: {
    bound: '高驰官方授权已绑定，可在设备管理中同步数据',
    // `complete` calls this only with a count other than 0.
    boundWith: (runs) => `高驰官方授权已绑定，已导入 ${runs} 条活动`,
    running: '正在绑定高驰并导入训练…',
    failed: '高驰绑定失败，请稍后重试',
    errors: {
      'coros-account-unavailable':
        '高驰拿不到这个账号的数据：请确认登录手表同步数据用的那个高驰账号且能在高驰 App 里正常登录（暂不支持大陆外账号）。之后点「立即同步」，仍不行请解绑后重新授权',
      'coros-oauth-failed': '高驰授权已过期或无效，请重新绑定',
      'coros-oauth-code-required': INCOMPLETE,
      'coros-mcp-disabled': '高驰官方授权通道当前未开放',
      'coros-already-bound-password': '当前已用账号密码绑定高驰，请先解绑再改用官方授权',
      'coros-credential-key-missing': NO_KEY,
    },
  },
  suunto: {
    bound: 'Suunto 已绑定，近期训练正后台同步',
    failed: 'Suunto 绑定失败，请稍后重试',
    errors: partnerErrors('suunto', 'Suunto', { 'suunto-username-missing': noAccount('Suunto') }),
  },
  zepp: {
    bound: 'Zepp Health 已绑定，近期训练和睡眠正后台同步',
    failed: 'Zepp Health 绑定失败，请稍后重试',
    errors: partnerErrors('zepp', 'Zepp Health', { 'zepp-user-id-missing': noAccount('Zepp Health') }),
  },
  polar: {
    bound: 'Polar 已绑定，近期睡眠与恢复正后台同步，后续新训练将自动同步',
    failed: 'Polar 绑定失败，请稍后重试',
    errors: partnerErrors('polar', 'Polar', {
      'polar-consent-required': 'Polar 需在授权页同意数据共享后方可同步，请重新绑定',
      'polar-user-id-missing': noAccount('Polar'),
    }),
  },
}
