/** Every drawing tool. Each registers itself. */
import './line_angle'
import './line_horizontal'
import './line_oblique'
import './testFigure'
