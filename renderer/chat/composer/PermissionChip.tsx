/*
 * Draws the chip for the permission mode and its menu. The current mode and the choices both come
 * from PERMISSION_MODES, and a choice goes straight to selectPermission of the setup.
 */
import type { ChatPermissionMode } from '@brenvik/shared-types';
import { ShieldCheck } from 'lucide-react';
import type { IconKind } from '../../app/controls/Icon';
import { type FinalFocus, Menu } from '../../app/controls/Menu';
import { PERMISSION_MODES } from '../../app/permissionModes';
import { ComposerChip } from './ComposerChip';
import type { ChatSetup } from './useChatSetup';

/**
 * Typed as a Record over the modes, so a new mode without an icon does not compile.
 */
const ICONS: Readonly<Record<ChatPermissionMode, IconKind>> = {
  'suggestion-only': 'eye',
  'ask-before-change': 'shield',
  'allow-session': ShieldCheck,
};

interface PermissionChipProps {
  setup: ChatSetup;
  finalFocus: FinalFocus;
}

export function PermissionChip({ setup, finalFocus }: PermissionChipProps) {
  const { permission, selectPermission } = setup;
  // Supplies the label and help for the chip. In ask-before-change the chip is bare and shows only
  // its icon, so the tooltip is what names the mode.
  const mode = PERMISSION_MODES.find(({ value }) => value === permission);
  return (
    <Menu
      finalFocus={finalFocus}
      trigger={
        <ComposerChip
          className="composer-permission"
          icon={ICONS[permission]}
          tip={`${mode?.label} — ${mode?.help}`}
          bare={permission === 'ask-before-change'}
        >
          {mode?.label}
        </ComposerChip>
      }
      items={[
        { heading: 'Permission' },
        ...PERMISSION_MODES.map(({ value, label, hint }) => ({
          label,
          note: hint,
          icon: ICONS[value],
          checked: value === permission,
          onSelect: () => selectPermission(value),
        })),
      ]}
    />
  );
}
