/*
 * Declares the team app: its routes below /team and its menu. The bare path redirects to the
 * notes, a route without a permission list, so it also suits users who may not see other members.
 * Menu entries such as team_notes use the name of the route as their key, so the two have to be
 * renamed together.
 */
import { defineApp } from '@/core/router/app-module'

export const team = defineApp({
  key: 'team_app',
  name: 'shared.team_app',
  icon: 'users',
  group: 'other',
  routes: [
    {
      path: '/team',
      children: [
        { path: '', name: 'team_app', redirect: 'team_notes' },
        {
          path: 'teams',
          name: 'team_teams',
          title: 'team.manage_teams',
          permissions: ['team_update_other_members'],
          // The import runs when the function is called, so the code of a page is not loaded along
          // with this declaration.
          page: () => import('./teams/TeamsPage.vue'),
        },
        {
          path: 'permission-sets',
          name: 'team_permission_sets',
          title: 'team.permission_sets',
          permissions: ['team_update_other_members'],
          page: () => import('./permission-sets/PermissionSetsPage.vue'),
        },
        {
          path: 'notes',
          name: 'team_notes',
          title: 'team.team_notes',
          page: () => import('./notes/TeamNotesPage.vue'),
        },
        {
          path: 'notes/view/:note_id',
          name: 'team_note_view',
          title: 'team.view_note',
          page: () => import('./notes/NoteView.vue'),
        },
        {
          path: 'members/settings',
          name: 'team_member_settings',
          title: 'team.member_settings',
          page: () => import('./availability/MemberSettingsPage.vue'),
        },
        {
          path: 'members',
          name: 'team_members',
          title: 'team.team_members',
          permissions: ['team_view_other_members'],
          // Seeing members takes another right than changing them. mayUpdateMember asks for
          // team_update_other_members before a member's form may be saved.
          page: () => import('./pages/MembersPage.vue'),
        },
      ],
    },
  ],
  menu: [
    { key: 'team_notes', label: 'team.team_notes', icon: 'sticky-note' },
    { key: 'team_members', label: 'team.team_members', icon: 'user-friends' },
    { key: 'team_teams', label: 'team.manage_teams', icon: 'sitemap' },
    { key: 'team_permission_sets', label: 'team.permission_sets', icon: 'key' },
    { key: 'team_data_filters', label: 'team.data_filters', icon: 'filter' },
    { key: 'team_member_settings', label: 'team.member_settings', icon: 'user-cog' },
  ],
})
