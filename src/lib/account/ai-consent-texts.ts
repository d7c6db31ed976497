/** What runners agree to before an AI processes their data. If you change this, also change `AI_CONSENT_VERSION`. */

export const AI_CONSENT_TITLE = '使用 AI 功能前，需要你单独同意'

export const AI_CONSENT_PARAGRAPHS = [
  '为了回答你的问题、分析训练、生成训练计划，Strivon 会把和这次请求有关的数据交给 AI 模型处理：训练记录（距离、配速、心率等）、从手表同步的睡眠、心率、压力等健康数据、训练档案和伤病记录，以及你在对话里写的内容。用高驰官方授权绑定了手表的，对话需要时还会从你的高驰账号读取高驰的体能、负荷、恢复评估和训练日历。',
  'AI 拟好的课不会自己写进高驰手表，要你在聊天卡片上点「发到高驰」才会发。',
  'AI 模型由阿里云百炼提供，数据在中国境内处理，不会传到境外，只用来生成这一次的回答或分析结果。',
  '不同意也能正常记录和查看训练，只是用不了 Orv教练、AI 分析、AI 生成计划和 AI 起名；你在跑团里的训练数据也不会交给 AI 处理。',
  '同意之后可以随时在「设置 → AI 数据处理」里撤回。',
]
