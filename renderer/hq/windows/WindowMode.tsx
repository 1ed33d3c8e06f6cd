/*
 * A toggle whose icon, label and tip follow the store's multiWindow flag; a click sends the
 * opposite value to the store and keeps no state here, so the button changes when the flag does.
 */
import { AppWindow } from 'lucide-react';
import { IconButton } from '../../app/controls/IconButton';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';

/** Whether several of the floating windows may stay open. */
export function WindowMode() {
  const isMulti = useHqField((hq) => hq.multiWindow);
  return (
    <IconButton
      small
      icon={isMulti ? 'windows' : AppWindow}
      pressed={isMulti}
      label={isMulti ? 'Several windows at a time' : 'One window at a time'}
      tip={
        isMulti
          ? 'Several windows may stay open — click for one at a time'
          : 'One window at a time — click to allow several'
      }
      onClick={() => hqActions.setMultiWindow(!isMulti)}
    />
  );
}
