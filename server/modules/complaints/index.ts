/*
 * Joins the complaint and follow-up endpoints with the two reports into one app, and gives
 * closed_at its English and Arabic names.
 */
import { defineApp } from '../../core/app-module'
import { complaintResource, followResource } from './complaints'
import { complaintsOverview, complaintStatistics } from './reports'
import { sample } from './seed'

const endpoints = [...complaintResource, ...followResource, complaintStatistics, complaintsOverview]

export default defineApp({ endpoints, sample, fieldNames: { closed_at: ['Closing Date', 'تاريخ الإغلاق'] } })
