import type { ErrorTexts } from '@/lib/requests/errors'
import { FORWARD_ERROR_TEXTS } from '@/talk/error-texts'

/** Why something could not be said or done in a team's discussion */
export const DISCUSSION_ERROR_TEXTS: ErrorTexts = {
  'poke-too-frequent': '刚拍过他了，过一分钟再拍',
  'member-not-in-team': '你已经不在这个团队了',
  'target-not-in-team': '他已经不在这个团队了',
  'location-invalid': '位置不对，重新定位一下再发',
  'segment-not-found': '这个赛段找不到了',
  'ai-consent-required': '先在个人设置里同意「AI 数据处理」才能问Orv教练',
  'author-ai-consent-required': '他没同意 AI 数据处理，转不了他的语音',
  'transcribe-failed': '这段没转出来，稍后再试',
  'transcribe-empty': '这段语音里没听到话',
  'voice-duration-invalid': '语音最长 60 秒',
  'file-type-blocked': '不支持发送可执行文件',
  'attachment-too-large': '文件不超过 30MB',
  'invalid-reaction': '这个表情用不了',
  'signup-title-invalid': '标题写一下，最多 40 个字',
  'signup-place-invalid': '地点最多 60 个字',
  'signup-time-invalid': '开始须晚于当前，截止须早于开始',
  'signup-closed': '报名已经截止了',
  'signup-withdrawn': '活动已取消',
  'signup-group-required': '先选一个配速组',
  'signup-groups-invalid': '配速组：2–6 个，组名 1–12 个字、不能重名',
  'team-plan-not-open': '这节课没有开放加入',
  'too-many-pins': '最多置顶 5 条，先取消一条',
  'permission-denied': '队长或管理员才能置顶',
  'ai-unavailable': 'Orv教练这会儿没空，稍后再试',
  ...FORWARD_ERROR_TEXTS,
}
