import {
  createContext,
  useContext,
  useEffect,
  useMemo,
  useState,
  type ComponentType,
  type FunctionComponent,
  type ReactNode,
} from 'react';
import { useColorScheme } from 'react-native';
import { storage } from '@/platform/storage';

/** Colours, named by their use. */
export const light = {
  primary: '#2563EB',
  primaryDark: '#1E40AF',
  success: '#16A34A',
  successSoft: '#10B981',
  successBg: '#E8F5E9',
  /** The background of white text. */
  successStrong: '#15803D',
  /** For text, on `successBg` too. */
  successText: '#166534',
  warning: '#F59E0B',
  warningDark: '#D97706',
  warningBg: '#FFF3E0',
  /** For text, on `warningBg` too. */
  warningText: '#92400E',
  danger: '#DC2626',
  dangerDark: '#D32F2F',
  dangerBg: '#FFEBEE',
  /** For text, on `dangerBg` too. */
  dangerText: '#B91C1C',
  infoBg: '#EFF6FF',
  stripe: '#635BFF',
  stripeBg: '#F0EEFF',
  moneyActionBg: '#EEF7F0',
  accent: '#7C3AED',
  accentLight: '#8B5CF6',
  textPrimary: '#333333',
  textSecondary: '#666666',
  textMuted: '#999999',
  textDisabled: '#CCCCCC',
  bgCanvas: '#F9FAFB',
  /** Cards and sheets. */
  bgCard: '#FFFFFF',
  bgSecondary: '#F0F0F0',
  bgTertiary: '#F5F5F5',
  border: '#E0E0E0',
  /** Outlines and handles. */
  borderStrong: '#CCCCCC',
  whatsapp: '#25D366',
  white: '#FFFFFF',
  black: '#000000',
};

export type ThemePalette = Readonly<typeof light>;

/** For style sheets that are built once and stay light. */
export const Colors: ThemePalette = light;

export const dark: ThemePalette = {
  ...light,
  primary: '#76A5FF',
  primaryDark: '#9BBEFF',
  success: '#4ADE80',
  successSoft: '#34D399',
  successBg: '#183B2A',
  successText: '#4ADE80',
  warning: '#FBBF24',
  warningDark: '#FCD34D',
  warningBg: '#493819',
  warningText: '#FCD34D',
  danger: '#F87171',
  dangerDark: '#FCA5A5',
  dangerBg: '#482528',
  dangerText: '#F87171',
  infoBg: '#1D3049',
  stripeBg: '#292747',
  moneyActionBg: '#183B2A',
  textPrimary: '#E8EAED',
  textSecondary: '#A9B2BD',
  textMuted: '#A9B2BD',
  textDisabled: '#788493',
  bgCanvas: '#14181F',
  bgCard: '#1E242D',
  bgSecondary: '#28303B',
  bgTertiary: '#28303B',
  border: '#343D4A',
  borderStrong: '#5B6878',
};

/** Off until every screen takes its colours from the palette. */
export const DARK_THEME_ENABLED: boolean = false;

export const Spacing = { xs: 4, sm: 8, md: 16, lg: 24, xl: 32 } as const;

export const Radius = { sm: 8, md: 12, lg: 16, xl: 24 } as const;

const shadow = (height: number, shadowOpacity: number, shadowRadius: number, elevation: number) => ({
  shadowColor: '#000',
  shadowOffset: { width: 0, height },
  shadowOpacity,
  shadowRadius,
  elevation,
});

export const Shadows = {
  card: shadow(2, 0.05, 8, 2),
  raised: shadow(4, 0.1, 8, 4),
  floating: shadow(2, 0.25, 4, 5),
};

/** The box around what belongs together on a screen */
export const cardStyle = (colors: ThemePalette) => ({
  gap: Spacing.sm,
  padding: Spacing.md,
  borderWidth: 1,
  borderColor: colors.border,
  borderRadius: Radius.md,
  backgroundColor: colors.bgCard,
});

export const pickRowStyle = {
  minHeight: 56,
  flexDirection: 'row',
  alignItems: 'center',
  gap: Spacing.sm + Spacing.xs,
  paddingHorizontal: Spacing.sm + Spacing.xs,
  paddingVertical: Spacing.sm,
  borderWidth: 1,
  borderRadius: Radius.md,
} as const;

/** Each font has one weight. If a style also sets `fontWeight`, phones use another font. */
export const Fonts = { bold: 'LeagueSpartan-Bold', light: 'LeagueSpartan-ExtraLight' } as const;

// The fonts' own line height is too small.
const face = (fontFamily: string) => (fontSize: number) => ({
  fontFamily,
  fontSize,
  lineHeight: Math.round(fontSize * 1.25),
});
/** For headings, buttons and what must be seen: `title: { ...boldText(20), color }`. */
export const boldText = face(Fonts.bold);
export const lightText = face(Fonts.light);

const PREFERENCES = ['system', 'light', 'dark'] as const;
export type ThemePreference = (typeof PREFERENCES)[number];

const KEY = 'theme_pref';

const PaletteContext = createContext<ThemePalette>(light);
const PreferenceContext = createContext({
  preference: 'light' as ThemePreference,
  setPreference: (_next: ThemePreference): void => {},
});

interface ThemeProviderProps {
  isDarkEnabled?: boolean;
  children: ReactNode;
}

export function ThemeProvider({ isDarkEnabled = DARK_THEME_ENABLED, children }: ThemeProviderProps) {
  const [chosen, setChosen] = useState<ThemePreference>();
  const isPhoneDark = useColorScheme() === 'dark';
  const preference = (isDarkEnabled && chosen) || 'light';
  const isDark = preference === 'dark' || (preference === 'system' && isPhoneDark);

  useEffect(() => {
    storage.get(KEY).then(
      (stored) => setChosen((current) => current ?? PREFERENCES.find((known) => known === stored)),
      () => {},
    );
  }, []);

  const record = useMemo(
    () => ({
      preference,
      setPreference(next: ThemePreference) {
        const kept = isDarkEnabled ? next : 'light';
        setChosen(kept);
        storage.set(KEY, kept).catch(() => {});
      },
    }),
    [preference, isDarkEnabled],
  );
  return (
    <PreferenceContext value={record}>
      <PaletteContext value={isDark ? dark : light}>{children}</PaletteContext>
    </PreferenceContext>
  );
}

export const useTheme = (): ThemePalette => useContext(PaletteContext);

export const useThemePreference = () => useContext(PreferenceContext);

type Factory<Styles> = (colors: ThemePalette) => Styles;

const sheets = new WeakMap<Factory<unknown>, Map<ThemePalette, unknown>>();

/** Define the factory outside of components, so that all rows of a list share its styles. */
export function useThemedStyles<Styles>(factory: Factory<Styles>): Styles {
  const colors = useTheme();
  const made = sheets.get(factory) ?? new Map<ThemePalette, unknown>();
  if (!made.has(colors)) sheets.set(factory, made.set(colors, factory(colors)));
  return made.get(colors) as Styles;
}

/** For screens that don't take their colours from the palette yet. */
export function withLightTheme<Props extends object>(Screen: ComponentType<Props>): FunctionComponent<Props> {
  const LightScreen = (props: Props) => (
    <PaletteContext value={light}>
      <Screen {...props} />
    </PaletteContext>
  );
  LightScreen.displayName = `LightTheme(${Screen.displayName || Screen.name || 'Screen'})`;
  return LightScreen;
}
