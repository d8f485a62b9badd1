import type { MemberAppointment, MemberAvailability } from '@server/modules/team/appointments'
import type { MemberComment } from '@server/modules/team/comments'
import type { Member, PermissionSet } from '@server/modules/team/members'
import type { TeamNote } from '@server/modules/team/notes'
import type { Team } from '@server/modules/team/teams'
import type { MemberWhatsappChannel } from '@server/modules/team/whatsapp'
import { changesOf } from '@/core/changes'
import { emptyList, payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'
import { useStaffStore } from '@/core/stores/staff'

export type {
  Member,
  MemberAppointment,
  MemberAvailability,
  MemberComment,
  MemberWhatsappChannel,
  PermissionSet,
  Team,
  TeamNote,
}

export const useTeamStore = appStore(
  'team',
  'modules/team',
  {
    members: collection<Member>({ softDelete: true }),
    teams: collection<Team>({ listUpdate: false }),
    permission_sets: collection<PermissionSet>(),
    team_notes: collection<TeamNote>({ path: '/notes' }),
    member_appointments: collection<MemberAppointment>({ path: '/members/appointments' }),
    member_appointment_availabilities: collection<MemberAvailability>({
      path: '/members/settings/appointment-availabilities',
      listUpdate: false,
    }),
    member_comments: collection<MemberComment>({ path: '/comments/{commentable_signature}', formData: true }),
    member_whatsapp_channel: collection<AnyRecord, MemberWhatsappChannel | []>({ path: '/members/whatsapp-channel' }),
  },
  ({ members, teams, member_appointments: appointments, member_comments: comments, ...lists }) => {
    const channel = lists.member_whatsapp_channel
    const availabilities = lists.member_appointment_availabilities

    return {
      handOverWork: (id: Id, member_id: Id) => members.send(`/${id}/hand-over`, { member_id }),
      importMembers: (file: File, fields?: AnyRecord) => members.importFile(file, fields),

      /** The teams of the member who is logged in, as a tree. The first argument is not used. */
      getMemberTeams: (_member?: Id | null, view?: string) => useStaffStore().ownTeams(view),
      // The user edits these lists as a whole, so each page needs its own answer, even while an earlier request is
      // under way.
      fetchTeams: (params?: AnyRecord) => teams.refetch(params),
      fetchMemberAppointmentAvailabilities: (params?: AnyRecord) => availabilities.refetch(params),
      rebuildTeamTree: (tree: object[]) => teams.update(changesOf({ id: 'rebuild', tree }, {}), { crudUpdate: false }),

      /** Resolves with the appointment that conflicts with the time, or with an empty answer if the time is free. */
      checkMemberAppointmentsDate: (payload: { member_id: Id; starts_at: string }) =>
        appointments.send('/check-date', payload),

      updateMemberComment: async (comment: AnyRecord) =>
        comments.under(comment).update(comment, { forcePost: true, useFormData: true }),

      getMemberWhatsappChannel: (storedFirst = true) => channel.fetch({}, false, storedFirst),
      async initMemberWhatsappChannel() {
        const opened: MemberWhatsappChannel = payloadOf(await channel.send('/init', {}))
        Object.assign(channel.list, emptyList(), opened)
        return opened
      },
      /** Resolves with the text that is shown to the phone as a QR code. */
      connectMemberWhatsappChannel: async () => payloadOf(await channel.send('/connect', {})) as string,
      async resetMemberWhatsappChannel() {
        const answer = payloadOf(await channel.send('/reset', {}))
        Object.assign(channel.list, emptyList())
        return answer
      },
      mwacGetChats: () => channel.read<{ id: Id; name: string }[]>('/chats'),
      mwacSendMessage: async (message: { phone_number: string; content: string }) =>
        payloadOf(await channel.send('/message', message)),
    }
  },
)
