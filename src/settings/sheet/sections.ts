import { Bell, Bird, CircleUserRound, Footprints, Monitor, ShieldCheck } from '@lucide/vue'

/** The pages of the settings on phones, each with a line that says what it contains */
export const SECTIONS = {
  account: { label: '账号', summary: '昵称、头像、接入、删除账号', icon: CircleUserRound },
  display: { label: '显示', summary: '主题模式、界面字号、江湖称呼、地图、日历时区', icon: Monitor },
  pet: { label: '宠物', summary: '皮波配饰', icon: Bird },
  training: {
    label: '训练',
    summary: '训练档案、伤病记录、跑鞋、AI\u00A0记忆、心率自动矫正',
    icon: Footprints,
  },
  notify: { label: '通知', summary: '系统通知、打开 App 时弹出什么', icon: Bell },
  privacy: {
    label: '隐私',
    summary: '谁能看到、屏蔽、AI\u00A0数据处理、导出我的数据、协议',
    icon: ShieldCheck,
  },
}
export type SectionKey = keyof typeof SECTIONS
