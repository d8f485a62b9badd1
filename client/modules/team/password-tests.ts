export const longEnough = 8

/** What a new password must contain. The names are those of the validation rules in the forms. */
export const passwordTests = {
  mustIncludeCaps: (password: string) => password !== password.toLowerCase(),
  mustMixCharacters: (password: string) => /[a-z]/i.test(password) && /[0-9]/.test(password),
  mustIncludeSpecial: (password: string) => /[ -/:-@[-`{-~]/.test(password),
}

/** The strength of a password from 0 to 100, with its name and colour. */
export const passwordStrength = (password: string) => {
  const tests = [password.length >= longEnough, ...Object.values(passwordTests).map(passes => passes(password))]
  const score = (tests.filter(Boolean).length / tests.length) * 100
  const [level, colour] = score < 40 ? ['bad', 'danger'] : score < 80 ? ['weak', 'warning'] : ['good', 'success']
  return { score, level, colour }
}
