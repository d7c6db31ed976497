/*
 * Pairs the texts of each first step with the function that opens it; `openStep` reports the step
 * and its source before it opens.
 */
import { openDevices } from '@/devices/open'
import { trackEvent } from '@/lib/telemetry'
import { openProfile } from '@/profile/open'

/** What runners should do first */
export const FIRST_STEPS = {
  device: {
    title: '绑定手表',
    description: '支持佳明、高驰、华为运动健康与 Apple 健康，自动同步训练',
    action: '去绑定',
    open: openDevices,
  },
  profile: {
    title: '填写训练档案',
    description: '身体数据、阈值配速、近期成绩与目标',
    action: '去填写',
    open: () => openProfile({ guided: true }),
  },
}
/**
 * Derived from the object, so `openStep` accepts exactly its keys.
 */
export type StepKey = keyof typeof FIRST_STEPS

export function openStep(step: StepKey, source: 'gate' | 'home') {
  trackEvent('onboarding_step_opened', { step, source })
  FIRST_STEPS[step].open()
}
