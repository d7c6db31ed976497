/** The messaging platform's script. `scripts/page/content-policy.ts` allows the page to load it. */
export const MINI_PROGRAM_SDK_URL = 'https://res.wx.qq.com/open/js/jweixin-1.6.0.js'
