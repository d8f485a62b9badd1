/*
 * Defines the tables for jobs, for the skills they ask for and for the applications they receive.
 * Skills and applications both point to a job, but differ in what happens when it is deleted.
 */
import { applicationStates, careerLevels, educationLevels, jobLocations, jobPeriods } from '@contract/jobs'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { code, day, flag, html, json, moment, money, quantity, ref, table } from '../../core/columns'
import { states } from '../central/tables'
import { jobTitles } from '../people/tables'
import { skills } from '../ratings/tables'

/**
 * `closed_at` is empty as long as the job is open; there is no separate flag for it. `state_id`
 * may be empty, as some countries have no provinces.
 */
export const jobs = table('hr_jobs', {
  title: text().notNull(),
  description: html().notNull(),
  salary_start: money().notNull(),
  salary_end: money().notNull(),
  show_salary: flag(),
  period_type: text({ enum: jobPeriods }).notNull(),
  location_type: text({ enum: jobLocations }).notNull(),
  country_code: text().notNull(),
  state_id: ref(() => states),
  /** In years. */
  exp_from: quantity().notNull(),
  exp_to: quantity().notNull(),
  level: text({ enum: careerLevels }).notNull(),
  education: text({ enum: educationLevels }).notNull(),
  properties: json<{ requirements: string[] }>().notNull().default({ requirements: [] }),
  closed_at: moment(),
  views_count: integer().notNull().default(0),
})

/**
 * The ties disappear with their job. A skill can be tied to the same job just once.
 */
export const jobSkills = table(
  'hr_job_skills',
  { job_id: ref(() => jobs, 'cascade').notNull(), skill_id: ref(() => skills).notNull() },
  { unique: [['job_id', 'skill_id']] },
)

/**
 * There is no cascade from the job, so a job with applications can't be deleted before they are.
 * Phone and email may each be empty, since the table can't tell that one of them is required; the
 * check on applying does. `viewed_at` stays empty until the first opening, and the count of
 * unviewed applications relies on that.
 */
export const jobApplications = table(
  'hr_job_applications',
  {
    job_id: ref(() => jobs).notNull(),
    full_name: text().notNull(),
    phone_number: code(),
    email: text(),
    birthday: day().notNull(),
    education_level: text({ enum: educationLevels }).notNull(),
    city: text().notNull(),
    current_job_id: ref(() => jobTitles),
    current_job_description: text(),
    state: text({ enum: applicationStates }).notNull().default('pending'),
    /** When HR first opened it. */
    viewed_at: moment(),
  },
  { model: modelClass.hrJobApplication, indexes: [['job_id'], ['created_at']] },
)
