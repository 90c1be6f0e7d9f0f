const person = (
  number: number,
  full_name: string,
  role: 'admin' | 'office' | 'operator',
  is_active = true,
) => ({
  id: `00000000-0000-4000-8000-00000000000${number}`,
  email: `${full_name.split(' ')[0]!.toLowerCase()}@test.example`,
  full_name,
  role,
  is_active,
});

/**
 * The members of the small business that is in every fresh copy of the database, and a stranger: the
 * owner of the business next door. A business has its owner's id.
 */
export const people = {
  owner: person(1, 'Olive Field', 'admin'),
  office: person(2, 'Omar Desk', 'office'),
  crew: person(3, 'Cora Hedge', 'operator'),
  switchedOff: person(4, 'Sol Quitter', 'operator', false),
  stranger: person(5, 'Nora Next', 'admin'),
};

export type PersonName = keyof typeof people;
