import { RuleTester } from 'oxlint/plugins-dev';
import { below } from './floors.ts';

const FLOORS = ['run', 'run/cards settings', 'messaging', 'core i18n'];
const EXCEPTIONS = [['messaging/push', 'settings']];
const SRC = `${import.meta.dirname}/../src`;

const importing = (file: string, ...lines: string[]) =>
  lines.map((code) => ({
    name: `src/${file}: ${code}`,
    filename: `${SRC}/${file}`,
    code,
    options: [FLOORS, EXCEPTIONS],
  }));

new RuleTester({ languageOptions: { parserOptions: { lang: 'ts' } } }).run('below', below, {
  valid: [
    ...importing(
      'run/home/list.ts',
      "import '@/run/cards/card';",
      "import '../cards/card';",
      "import 'react';",
    ),
    ...importing(
      'run/cards/card.ts',
      "import type { Scope } from '../scope';",
      "import { type Scope } from '@/run/scope';",
    ),
    ...importing(
      'messaging/send.ts',
      "import '@/core/money';",
      "import './settings/page';",
      "import '../../supabase/functions/_shared/sms/send';",
    ),
    ...importing('messaging/push/fences.ts', "import '@/settings/page';"),
  ],
  invalid: [
    ...importing(
      'run/cards/card.ts',
      "import '../scope';",
      "import '@/run/scope';",
      "import '@/settings/page';",
    ),
    ...importing(
      'messaging/send.ts',
      "import '@/settings/page';",
      "import '../settings/page';",
      "export { page } from '../settings/page';",
      "export * from '@/settings/page';",
    ),
    ...importing('core/money.ts', "import '../i18n/messages';"),
    ...importing('billing/send.ts', 'const amount = 1;'),
  ].map((test) => ({ ...test, errors: 1 })),
});
