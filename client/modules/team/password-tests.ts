export const longEnough = 8

/** What a new password must hold; the names are those of the forms' rules. */
export const passwordTests = {
  mustIncludeCaps: (password: string) => password !== password.toLowerCase(),
  mustMixCharacters: (password: string) => /[a-z]/i.test(password) && /[0-9]/.test(password),
  mustIncludeSpecial: (password: string) => /[ -/:-@[-`{-~]/.test(password),
}

/** Of a hundred, with its level and the colour that stands for it. */
export const passwordStrength = (password: string) => {
  const tests = [password.length >= longEnough, ...Object.values(passwordTests).map(passes => passes(password))]
  const score = (tests.filter(Boolean).length / tests.length) * 100
  const [level, colour] = score < 40 ? ['bad', 'danger'] : score < 80 ? ['weak', 'warning'] : ['good', 'success']
  return { score, level, colour }
}
