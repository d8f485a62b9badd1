/*
 * Mounts the real form with the area fields against a fake server and submits it without a
 * province, once for a country that has provinces and once for one that has none.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import CrudForm from '@/components/form/CrudForm.vue'
import { installMixin } from '@/core/mixin'
import { useCentralStore } from '@/core/stores/central'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { areaFields } from './area-fields'

test.each([
  ['HK', 'is saved without a province'],
  ['EG', 'needs a province'],
])('an area in %s %s', async country_code => {
  fakeServer({
    'GET resources/geo/countries': {
      data: [
        { id: 1, name: 'Egypt', country: 'EG', has_states: true },
        { id: 2, name: 'Hong Kong', country: 'HK', has_states: false },
      ],
    },
  })
  // `create` stands in for the save request and returns the area with an id, so its calls show
  // whether validation passed.
  const [form, create] = [ref(), vi.fn(async area => ({ id: 1, ...area }))]
  const Page = defineComponent(() => {
    const given = { actions: { create } as any, form: { structure: areaFields() } }
    return () => h(CrudForm, { ref: form, ...given })
  })
  const { root } = mount(Page, {}, {}, installMixin)
  // The two countries differ only by `has_states`, so the list must be there before the form is
  // judged.
  await vi.waitUntil(() => useCentralStore().countries.data.length)
  await form.value.open(null, { name: { en: 'Old Town', ar: 'البلدة القديمة' }, country_code })
  await nextTick()
  root.querySelector('form')!.dispatchEvent(new Event('submit'))
  // Waits for either outcome. Waiting for the call alone would never end for EG, where a field is
  // marked invalid instead.
  await vi.waitUntil(() => create.mock.calls.length || root.querySelector('.is-invalid'))
  expect(create).toHaveBeenCalledTimes(country_code === 'HK' ? 1 : 0)
})
