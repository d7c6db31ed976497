import { mount } from '@vue/test-utils'
import { defineComponent, h, type Component, type Ref } from 'vue'
import { provideVisualActionHost } from '@/visuals/frame/action'

/** Mounts a picture as if it were in the coach's latest answer, so that its buttons can ask him. */
export function mountPicture(picture: Component, kind: string, data: Ref<Record<string, unknown>>) {
  const sent: string[] = []
  const host = defineComponent(() => {
    provideVisualActionHost({
      enabled: () => true,
      busy: () => false,
      isOpen: () => true,
      surface: () => 'ai_page',
      onSend: (text) => sent.push(text),
    })
    return () => h(picture, { visual: { kind, data: data.value } })
  })
  const page = mount(host)
  const press = (text: string) =>
    page
      .findAll('button')
      .find((button) => button.text().includes(text))!
      .trigger('click')
  return { page, press, sent }
}
