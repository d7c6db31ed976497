/*
 * Holds the composer's wording per kind of conversation, picked with COMPOSER_TEXTS[side]. Texts
 * about one particular file are functions.
 */
import type { TalkKind } from './actions'

/** The composer's texts that differ between a team's discussion and direct messages */
export const COMPOSER_TEXTS = {
  team: {
    more: '更多功能',
    write: '输入消息…',
    ask: '问Orv教练…',
    askAgain: '追问Orv教练…',
    leaveAsking: '退出问教练',
    leaveAskingAgain: '取消追问',
    coachHint: '回答全队可见，会查全队训练',
    blockedFile: '不支持安装包与脚本文件',
    largeFile: (name: string) => `「${name}」超过 30MB`,
    // Without a name the text is the same for every video, so the Set in sendableMedia reports
    // several large ones once; in direct messages each name gets its own line.
    largeVideo: () => '单个视频不能超过 30MB',
    brokenPicture: () => '图片处理失败，请换一张',
  },
  dm: {
    more: '图片、问Orv教练、加油、分享训练、约跑',
    write: '说点什么…',
    ask: '想问Orv教练什么',
    askAgain: '接着问Orv教练…',
    leaveAsking: '不问Orv教练了',
    leaveAskingAgain: '不追问了',
    coachHint: '双方可见，将参考你们的公开训练',
    blockedFile: '不支持发送可执行文件',
    largeFile: (name: string) => `「${name}」超过 30MB 限制`,
    largeVideo: (name: string) => `「${name}」超过 30MB 限制`,
    brokenPicture: (name: string) => `「${name}」无法处理`,
  },
} satisfies Record<TalkKind, unknown>
