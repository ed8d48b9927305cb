/** Every drawing tool. Each registers itself. */
import './line_angle'
import './line_broken'
import './line_cross'
import './line_horizontal'
import './line_horizontal_ray'
import './line_oblique'
import './line_vertical'
import './testFigure'
