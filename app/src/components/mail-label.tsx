import { Component } from 'react';
import type { Category } from '../flux/models/category';
import { localized } from '../intl';
import { LabelColorizer } from './label-colorizer';
import { RetinaImg } from './retina-img';

export interface MailLabelProps {
  readonly label: Category;
  /** Offers to remove the label, unless it is one that the server needs. */
  readonly onRemove?: () => void;
}

/** A label's name in its colour. Lists draw hundreds, so only another label or name is drawn anew. */
export class MailLabel extends Component<MailLabelProps> {
  static readonly displayName = 'MailLabel';

  override shouldComponentUpdate({ label }: MailLabelProps) {
    const { id, displayName } = this.props.label;
    return label.id !== id || label.displayName !== displayName;
  }

  override render() {
    const { label, onRemove } = this.props;
    const name = label.shownName;
    const style = LabelColorizer.styles(label);
    if (!onRemove || label.isLockedCategory()) {
      return (
        <div className="mail-label" style={style}>
          {name}
        </div>
      );
    }
    return (
      <div className="mail-label removable" style={style}>
        <span className="inner">{name}</span>
        <RetinaImg
          className="x"
          name="label-x.png"
          title={localized('Remove')}
          style={{ backgroundColor: LabelColorizer.color(label) }}
          mode={RetinaImg.Mode.ContentIsMask}
          // Not the one of the last drawing: the same label may belong to another conversation now.
          onClick={() => this.props.onRemove?.()}
        />
      </div>
    );
  }
}
