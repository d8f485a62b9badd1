import useVuelidate, { type ValidationArgs } from '@vuelidate/core'
import { required } from '@vuelidate/validators'
import { ref, useTemplateRef } from 'vue'
import { build } from '@/core/build'

/**
 * A form before the login. Browsers solve a captcha for every attempt; the phone shell has none.
 * Whatever comes of an attempt, the form is free again afterwards.
 */
export const useProtectedForm = <Fields extends { recaptcha: string }>(
  fields: Fields,
  rules: ValidationArgs,
  send: () => Promise<unknown>,
) => {
  const validation = useVuelidate({ ...rules, ...(build.isWeb && { recaptcha: { required } }) }, fields)
  const captcha = useTemplateRef<{ reset(): void }>('captcha')
  const submitting = ref(false)

  const resetCaptcha = () => {
    if (!build.isWeb) return
    captcha.value?.reset()
    validation.value.recaptcha?.$reset()
  }

  const submit = async () => {
    if (submitting.value || !(await validation.value.$validate())) return
    submitting.value = true
    try {
      await send()
    } catch {
      // The alert of the failed request tells the reason.
    } finally {
      submitting.value = false
      resetCaptcha()
    }
  }

  return { validation, submitting, submit, resetCaptcha }
}
