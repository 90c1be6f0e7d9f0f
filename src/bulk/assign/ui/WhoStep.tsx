/*
 * Lets the user pick what to do with the ticked jobs and, for the two actions that need it, whom
 * to give them to. The choices are stored in `flow`, so choosing an action redraws the step and
 * shows or hides the list of people. There is no button in this step: each press goes straight to
 * `chooseAction` or `choosePerson`.
 */
import { Text } from 'react-native';
import { Avatar } from '@/app/ui/Avatar';
import { Icon } from '@/app/ui/Icon';
import { PickRow } from '@/app/ui/PickRow';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { CREW_COLOR_FALLBACK, normalizeHex } from '@/run/cards/crewColors';
import type { Worker } from '../types';
import type { AssignJobsFlowState } from '../useAssignJobsFlow';

/**
 * Each entry is icon, title key, hint key, in the order in which the rows unpack it. An action
 * added to `flow.actions` needs an entry here.
 */
const ACTIONS = {
  give: ['person-outline', 'assignJobs.giveTitle', 'assignJobs.giveSub'],
  addHelper: ['person-add-outline', 'assignJobs.addHelperTitle', 'assignJobs.addHelperSub'],
  removeHelper: ['person-remove-outline', 'assignJobs.removeHelperTitle', 'assignJobs.removeHelperSub'],
  takeOff: ['remove-circle-outline', 'assignJobs.takeOffTitle', 'assignJobs.takeOffSub'],
} as const;

/**
 * `flow.actions` decides which actions are offered and in what order. `fromWorker` only fills the
 * name in the titles, which is empty without one.
 */
export function WhoStep({ flow, fromWorker }: { flow: AssignJobsFlowState; fromWorker?: Worker }) {
  const texts = useTextStyles();
  const { danger, primary } = useTheme();
  return (
    <SheetContent>
      <Text role="heading" style={texts.heading}>
        {tPlural('assignJobs.whoTitle', flow.tickedJobs.length)}
      </Text>
      {flow.actions.map((action) => {
        const [icon, title, hint] = ACTIONS[action];
        return (
          <PickRow
            key={action}
            leading={<Icon name={icon} size={24} color={action === 'takeOff' ? danger : primary} />}
            title={t(title, { name: fromWorker?.name ?? '' })}
            hint={t(hint)}
            isChosen={action === flow.action}
            onPress={() => flow.chooseAction(action)}
          />
        );
      })}
      {flow.action === 'give' || flow.action === 'addHelper' ? <People flow={flow} /> : null}
    </SheetContent>
  );
}

function People({ flow }: { flow: AssignJobsFlowState }) {
  const texts = useTextStyles();
  const { warning, white } = useTheme();
  // Its null id is what makes the plan unassign the jobs when this row is chosen.
  const nobody = { id: null, name: t('home.unassigned'), color: null, me: false };
  // "Unassigned" is offered only for the main worker, since adding a helper needs a real id and
  // would otherwise give an empty plan.
  const people = flow.action === 'give' ? [...flow.people, nobody] : flow.people;
  // For "give" the list holds at least the unassigned row, so the message about no people can
  // appear only when adding a helper. Before a choice, `flow.person?.id` is undefined rather than
  // null, so the unassigned row isn't marked as chosen.
  return (
    <>
      <Text style={texts.label}>{t('assignJobs.pickPerson')}</Text>
      {people.length ? null : <Text style={texts.quiet}>{t('assignJobs.noPeople')}</Text>}
      {people.map((person) => (
        <PickRow
          key={person.id ?? ''}
          leading={
            <Avatar color={person.id ? (normalizeHex(person.color) ?? CREW_COLOR_FALLBACK) : warning}>
              <Icon name={person.id ? 'person' : 'help'} size={20} color={white} />
            </Avatar>
          }
          title={person.name}
          hint={person.id ? undefined : t('assignJobs.unassignedSub')}
          tone={person.id ? undefined : 'warning'}
          isChosen={person.id === flow.person?.id}
          onPress={() => flow.choosePerson(person)}
        />
      ))}
    </>
  );
}
