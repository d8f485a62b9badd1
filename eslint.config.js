/*
 * Decides what the linter accepts, first for the whole repository and then more strictly for
 * single folders. ESLint merges the entries that match a file from top to bottom, and where two
 * set the same rule the later one wins, so the general sets come first and the project's own rules
 * after them. The two imported order entries bring rules of their own, which check the direction
 * of imports within client and server.
 */
import pluginRegexp from 'eslint-plugin-regexp'
import pluginVue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'
import { clientOrder } from './scripts/lint/client-order.js'
import { serverOrder } from './scripts/lint/server-order.js'

/**
 * The first entry holds nothing but `ignores`, so ESLint skips these folders altogether; with
 * another key beside it, the list would only limit that entry. In Vue files the plugin's parser
 * stays in charge and hands the script part to the TypeScript parser.
 */
export default tseslint.config(
  { ignores: ['dist', 'node_modules', 'data', 'client/public', 'android', 'ios'] },
  tseslint.configs.recommended,
  pluginVue.configs['flat/essential'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/no-unused-expressions': ['error', { allowShortCircuit: true, allowTernary: true }],
      '@typescript-eslint/no-empty-object-type': ['error', { allowInterfaces: 'with-single-extends' }],
      'vue/multi-word-component-names': 'off',
      // These patterns hide misspelled fields from the compiler.
      'no-restricted-syntax': [
        'error',
        { selector: 'SpreadElement > ObjectExpression', message: 'Write its fields into the object around it.' },
        {
          selector: ':matches(SpreadElement, SpreadElement > TSAsExpression) > ArrayExpression',
          message: 'Write its entries into the list around it.',
        },
      ],
    },
  },
  {
    // A long text that somebody sends must not hold everybody up.
    files: ['client/**/*', 'contract/**/*', 'server/**/*'],
    ignores: ['**/*.test.ts'],
    plugins: { regexp: pluginRegexp },
    rules: {
      'regexp/no-super-linear-backtracking': ['error', { report: 'potential' }],
      'regexp/no-super-linear-move': ['error', { report: 'potential' }],
    },
  },
  {
    files: ['client/**/*'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            { group: ['@server/*', '**/server/*'], allowTypeImports: true, message: 'Take only types of the server.' },
          ],
        },
      ],
    },
  },
  clientOrder,
  serverOrder,
  {
    files: ['server/**/*'],
    rules: { 'no-restricted-imports': ['error', { patterns: ['@/*'] }] },
  },
)
