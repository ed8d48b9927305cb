/** Every indicator. Each registers itself. */
import './shock_bears'
import './trend_ma'
