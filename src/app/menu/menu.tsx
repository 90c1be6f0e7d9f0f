import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';

interface Menu {
  visible: boolean;
  showMenu: () => void;
  hideMenu: () => void;
  toggleMenu: () => void;
}

const MenuContext = createContext<Menu | null>(null);

export function MenuProvider({ children }: { children: ReactNode }) {
  const [visible, setVisible] = useState(false);
  const [operations] = useState(() => ({
    showMenu: () => setVisible(true),
    hideMenu: () => setVisible(false),
    toggleMenu: () => setVisible((isOpen) => !isOpen),
  }));
  const menu = useMemo(() => ({ visible, ...operations }), [visible, operations]);
  return <MenuContext value={menu}>{children}</MenuContext>;
}

export function useMenu(): Menu {
  const menu = useContext(MenuContext);
  if (!menu) throw new Error('useMenu must be used within a MenuProvider');
  return menu;
}
