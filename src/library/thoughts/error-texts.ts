/** Texts for the service's error codes about thoughts */
export const THOUGHT_ERROR_TEXTS = {
  'thought-audience-required': '请选择跑团或好友',
  'too-many-audiences': '每次最多发给 20 处',
  'not-team-member': '已不在该跑团内',
  'friend-required': '你们已非好友',
  'upload-share-teams-only': '上传的书仅限发给已分享跑团',
  'quote-not-in-analysis': '所选段落不在本章解析内，请重选',
  'explanation-not-found': '该 AI 解释已删除',
  'thought-not-found': '想法已删除或无查看权限',
  'message-empty': '请输入内容',
  'message-too-long': '内容过长',
  'message-contains-blocked-words': '含敏感词，请修改后重试',
  'reply-target-not-found': '原评论已删除',
}
