/**
 * The lengths of exams in months. The ranking has a list for each length, and the history shows the length of an exam.
 */
import { t } from '../../locales/translator'
import type { ExamDuration } from '../../replayRecords'

export const examLengths = [1, 2, 3, 6, 12, 36, 60]

const yearsType = 2
export const toMonths = ({ type, number }: ExamDuration): number => (type === yearsType ? number * 12 : number)

export function examLengthText(months: number | null): string {
  if (!months) return '--'
  return months < 12 ? t('chart.month', { x: months }) : t('chart.year', { x: months / 12 })
}
