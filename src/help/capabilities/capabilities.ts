import { openScreen } from '@/app/navigation/ref';
import { isOffice, isOperator } from '@/core/identity';
import { canSeeFinances } from '@/core/permissions';
import type { TextKey } from '@/i18n/messages';

export type FeatureStatus = 'active' | 'setup' | 'coming_soon';

export interface Capability {
  key: string;
  name: TextKey;
  tagline: TextKey;
  bullets: readonly TextKey[];
  /** One more bullet, which isn't translated. */
  englishBullet?: string;
  /** Replaced by the business's own status, if `fetchFeatureStatuses` looks it up. */
  status: FeatureStatus;
  /** Where a tap leads: to a screen, the help chat or the card processor's form. */
  opens?: (() => void) | 'assistant' | 'cardAccount';
  /** Says what a tap does. Shown only until the feature is set up. */
  action?: TextKey;
  isHidden?: () => boolean;
}

interface Section {
  title: TextKey;
  cards: readonly Capability[];
}

const isNotOwner = () => isOffice() || isOperator();

/** What the app can do, in the order of the screen. */
export const CAPABILITIES: readonly Section[] = [
  {
    title: 'whatCan.sectionForYou',
    cards: [
      {
        key: 'orvaneScheduling',
        name: 'whatCan.orvaneSchedulingName',
        tagline: 'whatCan.orvaneSchedulingTagline',
        bullets: [
          'whatCan.orvaneSchedulingBullet1',
          'whatCan.orvaneSchedulingBullet2',
          'whatCan.orvaneSchedulingBullet3',
        ],
        status: 'active',
        opens: () => openScreen('Home'),
      },
      {
        key: 'routeOptimisation',
        name: 'whatCan.routeOptimisationName',
        tagline: 'whatCan.routeOptimisationTagline',
        bullets: [
          'whatCan.routeOptimisationBullet1',
          'whatCan.routeOptimisationBullet2',
          'whatCan.routeOptimisationBullet3',
        ],
        status: 'active',
        opens: () => openScreen('Home'),
      },
      {
        key: 'collectionMode',
        name: 'whatCan.collectionModeName',
        tagline: 'whatCan.collectionModeTagline',
        bullets: [
          'whatCan.collectionModeBullet1',
          'whatCan.collectionModeBullet2',
          'whatCan.collectionModeBullet3',
        ],
        status: 'active',
        opens: () => openScreen('Home'),
      },
      {
        key: 'rainMode',
        name: 'phase9.rainedOut',
        tagline: 'whatCan.rainModeTagline',
        bullets: ['whatCan.rainModeBullet1', 'whatCan.rainModeBullet2', 'whatCan.rainModeBullet3'],
        status: 'active',
        opens: () => openScreen('Home'),
      },
      {
        key: 'morningBriefing',
        name: 'whatCan.morningBriefingName',
        tagline: 'whatCan.morningBriefingTagline',
        bullets: ['whatCan.morningBriefingBullet1', 'whatCan.morningBriefingBullet2'],
        status: 'setup',
        opens: () => openScreen('Settings', { section: 'alerts' }),
        action: 'whatCan.enableInSettingsAction',
        isHidden: isOffice,
      },
      {
        key: 'expenses',
        name: 'expenses.title',
        tagline: 'whatCan.expensesTagline',
        bullets: ['whatCan.expensesBullet1', 'whatCan.expensesBullet2', 'phase9.expensesTaxCopy'],
        status: 'active',
        opens: () => openScreen('Expenses'),
      },
      {
        key: 'offlineMode',
        name: 'whatCan.offlineModeName',
        tagline: 'whatCan.offlineModeTagline',
        bullets: ['whatCan.offlineModeBullet1', 'whatCan.offlineModeBullet2'],
        status: 'active',
      },
      {
        key: 'bushJournal',
        name: 'phase9.offlineNotes',
        tagline: 'phase9.offlineNotesTagline',
        bullets: ['whatCan.bushJournalBullet1', 'whatCan.bushJournalBullet2'],
        status: 'active',
        opens: () => openScreen('BushJournal'),
      },
      {
        key: 'optimiseWeek',
        name: 'whatCan.optimiseWeekName',
        tagline: 'whatCan.optimiseWeekTagline',
        bullets: ['whatCan.optimiseWeekBullet1'],
        status: 'coming_soon',
      },
    ],
  },
  {
    title: 'whatCan.sectionForClients',
    cards: [
      {
        key: 'clientPortal',
        name: 'whatCan.clientPortalName',
        tagline: 'whatCan.clientPortalTagline',
        bullets: [
          'whatCan.clientPortalBullet1',
          'whatCan.clientPortalBullet2',
          'whatCan.clientPortalBullet3',
        ],
        status: 'active',
        opens: () => openScreen('Clients'),
      },
      {
        key: 'autoPay',
        name: 'term.autopay',
        tagline: 'whatCan.autoPayTagline',
        bullets: ['whatCan.autoPayBullet1', 'whatCan.autoPayBullet2', 'whatCan.autoPayBullet3'],
        status: 'setup',
        opens: () => openScreen('Settings', { section: 'paid' }),
        action: 'whatCan.setUpAutopayAction',
        isHidden: isOffice,
      },
      {
        key: 'partnerCC',
        name: 'whatCan.partnerCCName',
        tagline: 'whatCan.partnerCCTagline',
        bullets: ['whatCan.partnerCCBullet1', 'whatCan.partnerCCBullet2'],
        status: 'setup',
        opens: () => openScreen('Clients'),
        action: 'whatCan.addOnClientAction',
      },
      {
        key: 'bookingConfirmations',
        name: 'whatCan.bookingConfirmationsName',
        tagline: 'whatCan.bookingConfirmationsTagline',
        bullets: ['whatCan.bookingConfirmationsBullet1', 'whatCan.bookingConfirmationsBullet2'],
        status: 'active',
      },
      {
        key: 'paymentReceipts',
        name: 'whatCan.paymentReceiptsName',
        tagline: 'whatCan.paymentReceiptsTagline',
        bullets: ['whatCan.paymentReceiptsBullet1', 'whatCan.paymentReceiptsBullet2'],
        status: 'active',
      },
    ],
  },
  {
    title: 'whatCan.sectionForBusiness',
    cards: [
      {
        key: 'stripePayments',
        name: 'whatCan.stripePaymentsName',
        tagline: 'phase9.stripeTagline',
        bullets: ['whatCan.stripePaymentsBullet1', 'phase9.stripeFees'],
        englishBullet: 'Card processing fees apply when a client pays.',
        status: 'setup',
        opens: 'cardAccount',
        action: 'whatCan.connectStripeAction',
        isHidden: isNotOwner,
      },
      {
        key: 'seasonalBilling',
        name: 'whatCan.seasonalBillingName',
        tagline: 'whatCan.seasonalBillingTagline',
        bullets: [
          'whatCan.seasonalBillingBullet1',
          'whatCan.seasonalBillingBullet2',
          'whatCan.seasonalBillingBullet3',
        ],
        status: 'active',
        isHidden: isOperator,
      },
      {
        key: 'accountantPortal',
        name: 'whatCan.accountantPortalName',
        tagline: 'whatCan.accountantPortalTagline',
        bullets: [
          'whatCan.accountantPortalBullet1',
          'whatCan.accountantPortalBullet2',
          'whatCan.accountantPortalBullet3',
        ],
        status: 'setup',
        opens: () => openScreen('Settings', { section: 'accountant' }),
        action: 'phase9.openSettings',
        isHidden: isNotOwner,
      },
      {
        key: 'csvExports',
        name: 'whatCan.csvExportsName',
        tagline: 'whatCan.csvExportsTagline',
        bullets: ['phase9.csvExportCopy', 'whatCan.csvExportsBullet2'],
        status: 'active',
        opens: () => openScreen('Settings', { section: 'export' }),
        action: 'phase9.openSettings',
        isHidden: () => isNotOwner() || !canSeeFinances(),
      },
      {
        key: 'importClients',
        name: 'whatCan.importClientsName',
        tagline: 'whatCan.importClientsTagline',
        bullets: [
          'whatCan.importClientsBullet1',
          'whatCan.importClientsBullet2',
          'whatCan.importClientsBullet3',
        ],
        status: 'setup',
        opens: () => openScreen('Clients'),
        action: 'whatCan.openClientsAction',
        isHidden: isOperator,
      },
      {
        key: 'crewMode',
        name: 'whatCan.crewModeName',
        tagline: 'whatCan.crewModeTagline',
        bullets: ['whatCan.crewModeBullet1', 'whatCan.crewModeBullet2', 'phase9.crewViewCopy'],
        status: 'setup',
        opens: () => openScreen('TeamManagement'),
        action: 'whatCan.setUpTeamAction',
        isHidden: isNotOwner,
      },
      {
        key: 'helpAssistant',
        name: 'whatCan.helpAssistantName',
        tagline: 'whatCan.helpAssistantTagline',
        bullets: ['whatCan.helpAssistantBullet1', 'whatCan.helpAssistantBullet2'],
        status: 'active',
        opens: 'assistant',
        action: 'whatCan.openChatAction',
        isHidden: isOperator,
      },
    ],
  },
];
