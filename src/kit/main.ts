/*
 * Mounts the kit page after applying the colour mode and stored font scale.
 */
import { createApp } from 'vue'
import { applyColorMode } from '@/ui/color-mode'
import { applyStoredFontScale } from '@/ui/font-scale'
import KitPage from './KitPage.vue'
import '@/ui/style.css'

applyColorMode()
applyStoredFontScale()
createApp(KitPage).mount('#app')
