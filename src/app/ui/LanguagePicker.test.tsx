import { fireEvent, render, screen } from '@testing-library/react';
import { memo } from 'react';
import { test } from 'vitest';
import { useLanguage } from '@/i18n/language';
import { LanguagePicker } from './LanguagePicker';
import { t } from '@/i18n/messages';

// Like a screen, it doesn't render again with the views around it.
const Title = memo(function Title() {
  useLanguage();
  return <h1>{t('settings.title')}</h1>;
});

test('a tap on the other language changes every view at once', () => {
  render(
    <>
      <Title />
      <LanguagePicker />
    </>,
  );
  screen.getByRole('radio', { name: 'English', checked: true });

  fireEvent.click(screen.getByRole('radio', { name: 'Español', checked: false }));
  screen.getByRole('radio', { name: 'Español', checked: true });
  screen.getByRole('radio', { name: 'English', checked: false });
  screen.getByRole('heading', { name: 'Ajustes' });
  screen.getByRole('radiogroup', { name: 'Idioma' });
});
