/*
 * Builds the field lists of two account forms, together with their validation rules. Both begin
 * with the same name fields and take the password rules from the shared password tests, whose
 * names become the names of the rules. These rules let an empty password pass, so each list
 * decides for itself whether one is required.
 */
import { email, helpers, minLength, required } from '@vuelidate/validators'
import { formFields } from '@/components/form/fields'
import { t } from '@/core/i18n'
import PasswordField from './components/PasswordField.vue'
import { longEnough, passwordTests } from './password-tests'

const half = { md: 6 }

/** An empty password passes. Another rule says whether a password is required. */
const passwordRules = {
  minLength: minLength(longEnough),
  ...Object.fromEntries(
    Object.entries(passwordTests).map(([name, passes]) => [
      name,
      (password: string) => !helpers.req(password) || passes(password),
    ]),
  ),
}

/**
 * Spread into both lists below, so a change here reaches the form of a stored account and that of
 * a new one.
 */
const nameFields = formFields([
  { key: 'first_name', label: 'shared.first_name', grid: half, rules: { required } },
  { key: 'last_name', label: 'shared.last_name', grid: half, rules: { required } },
])

/** The fields of a stored account, or of a new one whose owner may choose the password himself. */
export const accountFields = (isNew: boolean) =>
  formFields([
    ...nameFields,
    { key: 'email', label: 'shared.email', dir: 'ltr', grid: half, rules: { required, email } },
    { key: 'phone_number', label: 'shared.phone_number', dir: 'ltr', grid: half, rules: { required } },
    {
      key: 'gender',
      type: 'select',
      label: 'shared.gender',
      grid: half,
      defaultValue: 'male',
      clearable: false,
      select: { options: ['male', 'female'].map(value => ({ value, label: t(`shared.${value}`) })) },
    },
    {
      key: 'password_phrase',
      label: `${t('shared.password')} (${t(isNew ? 'shared.optional' : 'shared.updates_when_filed')})`,
      grid: half,
      control: PasswordField,
      attributes: { optional: true },
      rules: passwordRules,
    },
  ])

/**
 * Here required stands beside the password rules, because they accept an empty value: '' fails
 * required alone, while 'abc' fails the length of 8 and the tests for capitals, digits and special
 * characters.
 */
export const newAccountFields = formFields([
  ...nameFields,
  { key: 'email', label: 'shared.email', dir: 'ltr', grid: half, rules: { required } },
  { key: 'phone_number', label: 'shared.phone_no', dir: 'ltr', grid: half, rules: { required } },
  {
    key: 'password',
    label: 'shared.password',
    grid: 12,
    control: PasswordField,
    rules: { required, ...passwordRules },
  },
])
