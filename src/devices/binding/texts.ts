/*
 * Words what the runner reads about device syncs: times, result summaries and sentences for error
 * codes. The two functions over a DeviceSyncResult build a list of fragments, drop the falsy ones
 * and join the rest with '，', so a count of 0 leaves its fragment out unless it has a default. The
 * error tables are plain lookups from a business code to a sentence, and partnerErrorTexts builds
 * such a table from a prefix and a name.
 */
import type { DeviceSyncResult } from '@/lib/api/devices'
import type { ErrorTexts } from '@/lib/requests/errors'

/** Texts about syncs with watch makers, and for their error codes */

/** 2026/12/24 08:05:00 on this device's clock; empty if the time is invalid */
export function formatDeviceTime(time: string): string {
  const moment = new Date(time)
  // An invalid Date doesn't throw here but would be shown as "Invalid Date", so its NaN time value
  // is checked first.
  return Number.isNaN(moment.getTime()) ? '' : moment.toLocaleString('zh-CN')
}

export function formatSyncSummary({ imported, revised, failed, deferred }: DeviceSyncResult): string {
  const parts = [
    imported && `已导入 ${imported} 条新活动`,
    revised && `已修正 ${revised} 条记录`,
    failed && `${failed} 条处理失败`,
    deferred && `${deferred} 条受今日配额限制，将在后续几天自动补齐`,
  ].filter(Boolean)
  if (!parts.length) return '没有新活动'
  // Only an explicit 0 gets the prefix, a missing count doesn't: imported 0 with revised 2 gives
  // '没有新活动：已修正 2 条记录'.
  return (imported === 0 ? '没有新活动：' : '') + parts.join('，')
}

/**
 * Queried, new and skipped counts are shown even at 0, the others only when they aren't 0. For
 * example, fetched 5, imported 3, skipped 2 and failed 0 end in '查询 5 条，新增 3 条，跳过 2 条'.
 */
export const lastSyncLine = ({
  fetched,
  imported,
  revised,
  skipped,
  failed,
  deferred,
}: DeviceSyncResult): string =>
  [
    `最近一次同步：查询 ${fetched ?? 0} 条，新增 ${imported ?? 0} 条`,
    revised && `修正 ${revised} 条`,
    `跳过 ${skipped ?? 0} 条`,
    failed && `失败 ${failed} 条`,
    deferred && `待补 ${deferred} 条`,
  ]
    .filter(Boolean)
    .join('，')

export const HUAWEI_BINDING_PAUSED_TEXT =
  '华为运动健康的连接正在重新申请，暂时不能新绑定，开放后可以在这里绑定。'

export const HUAWEI_ERROR_TEXTS: ErrorTexts = {
  'huawei-sync-disabled': '华为运动健康同步当前未开放',
  'huawei-not-configured': '华为运动健康接入未配置，请联系管理员',
  'huawei-not-bound': '尚未绑定华为运动健康，请先完成授权',
  'huawei-authorization-expired': '华为运动健康授权已失效，请重新授权',
  'huawei-scope-not-granted': '授权时未勾选「锻炼记录」，请重新绑定，在华为运动健康授权页勾选该项后再点允许',
  'huawei-permission-denied':
    '「华为运动健康服务」已关闭，读不到数据。请在华为运动健康 App 的「我的 > 隐私管理」（iPhone 是「我的 > 第三方服务」）里打开它，再点「立即同步」',
  'huawei-access-rejected': '华为运动健康拒绝了这次读取，你的设置没有问题。我们会尽快排查，也可以联系我们',
  'huawei-beta-user-limit':
    'Strivon 接入华为运动健康还在审核中，测试名额已满，暂时同步不了。名额开放后会自动开始同步，你不需要做任何操作',
  'huawei-beta-users-full': '当前华为运动健康测试用户已满，请等待后续开放再继续绑定',
  'huawei-binding-closed': HUAWEI_BINDING_PAUSED_TEXT,
  'huawei-bind-failed': '华为运动健康绑定失败，请重新授权',
  'huawei-credential-key-missing': '服务端未配置加密密钥，请联系管理员',
}

export const COROS_ERROR_TEXTS: ErrorTexts = {
  'coros-mcp-disabled': '高驰官方授权通道当前未开放',
  'coros-oauth-required': '尚未完成高驰官方授权，请先绑定',
  'coros-oauth-expired': '高驰授权已失效（可能已在高驰侧撤销），请重新授权',
  'coros-already-bound-password': '当前还留着旧的账号密码绑定，请先解绑再用官方授权绑定',
  'coros-account-unavailable':
    '高驰那边拿不到这个账号的数据：请确认授权时登录的是手表同步数据用的那个高驰账号、并且能在高驰 App 里正常登录（中国大陆以外注册的高驰账号目前接不上）。处理好后点「立即同步」，仍不行就解绑后重新授权',
}

/** For Suunto, Zepp Health and Polar, whose codes differ only in their prefix */
export const partnerErrorTexts = (vendor: string, name: string): ErrorTexts => ({
  [`${vendor}-not-bound`]: `尚未绑定 ${name}`,
  [`${vendor}-not-configured`]: `${name} 的连接暂未开放`,
  [`${vendor}-sync-disabled`]: `${name} 的连接暂未开放`,
})
