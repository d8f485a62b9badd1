/*
 * Joins the endpoints of pages, content and menus with sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import content from './content'
import menus from './menus'
import { pages } from './pages'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...pages, ...content, ...menus], sample, fieldNames })
