import { expect, test } from 'vitest'
import { missingSettings, settingsOf } from './settings'

test('the stand-in back-end serves "dev" and "test"; "prod" says what it lacks', () => {
  expect(missingSettings('dev')).toEqual([])
  expect(settingsOf('test').signConstant).toHaveLength(8)
  expect(missingSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).toContain('VITE_PROD_ORDER_KEY')
  expect(missingSettings('prod', { VITE_PROD_TL_API: 'https://api.example' })).not.toContain('VITE_PROD_TL_API')
})
