/** The messaging platform's own script; the page's policy names it too. */
export const MINI_PROGRAM_SDK_URL = 'https://res.wx.qq.com/open/js/jweixin-1.6.0.js'
