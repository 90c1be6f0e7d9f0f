const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/**
 * For the `or` of a query: the jobs that name a member as worker or helper. An invalid id finds no jobs: a comma in it
 * could add conditions.
 */
export const ownedOrHelping = (userId: string): string =>
  UUID.test(userId)
    ? `assigned_to.eq.${userId},helper_id.eq.${userId}`
    : 'assigned_to.eq.00000000-0000-0000-0000-000000000000';
