/** What the runner reads when the service refuses; the same code may read differently for injuries and for groups. */

export const INJURY_ERROR_TEXTS: Readonly<Record<string, string>> = {
  'health-not-shared': '对方未共享伤病给本队',
  'injury-view-only': '仅群主和管理员可改',
  'injury-not-found': '记录不存在或已删除',
  'invalid-injury-status': '状态无效，请重选',
  'invalid-body-site': '请填写部位（40 字内）',
  'invalid-injury-profile': '选项无效，请重选',
  'injury-start-in-future': '开始日期不能晚于今天',
  'cannot-acknowledge-own-injury': '自己的记录无需点「收到」',
  'member-not-in-team': '该成员已不在队内',
  'not-an-admin': '只能给管理员设置',
  'not-authorized': '无操作权限',
}

export const TRAINING_GROUP_ERROR_TEXTS: Readonly<Record<string, string>> = {
  'training-group-name-taken': '已有同名分组',
  'training-group-name-invalid': '组名限 1–20 字',
  'training-group-limit-reached': '每队最多 20 个组',
  'training-group-not-found': '分组已不存在',
  'member-not-in-team': '成员已不在队内',
  'not-authorized': '仅群主和管理员可改分组',
}
